import { Bot } from "lucide-react"
import type { Page } from "../page.ts"

export const agentsPage: Page = {
  path: "/agents",
  load: async () => (await import("./agents-page.tsx")).AgentsPage,
  sidebar: { icon: Bot, label: "agents", testId: "sidebar-nav-agents" },
}
