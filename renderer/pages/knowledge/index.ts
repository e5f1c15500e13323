import { BookOpen } from "lucide-react"
import type { Page } from "../page.ts"

export const knowledgePage: Page = {
  path: "/knowledge",
  load: async () => (await import("./knowledge-page.tsx")).KnowledgePage,
  sidebar: { icon: BookOpen, label: "knowledge", testId: "sidebar-nav-knowledge" },
}
