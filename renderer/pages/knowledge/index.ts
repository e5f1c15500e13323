import { BookOpen } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

export const knowledgePage: PageDefinition = {
  path: "/knowledge",
  load: async () => (await import("./knowledge-page.tsx")).KnowledgePage,
  sidebar: { icon: BookOpen, label: "knowledge", testId: "sidebar-nav-knowledge" },
}
