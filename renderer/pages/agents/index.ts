/*
 * Registers the agents page with its path and sidebar entry, importing its code on demand.
 */
import { Bot } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

export const agentsPage: PageDefinition = {
  path: "/agents",
  load: async () => (await import("./agents-page.tsx")).AgentsPage,
  sidebar: { icon: Bot, label: "agents", testId: "sidebar-nav-agents" },
}
