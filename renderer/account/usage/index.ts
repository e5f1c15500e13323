import { ChartColumn } from "lucide-react"
import type { PageDefinition } from "../../pages/page-definition.ts"

export const usagePage: PageDefinition = {
  path: "/models",
  load: async () => (await import("./usage-records-page.tsx")).UsageRecordsPage,
  sidebar: { icon: ChartColumn, label: "models", testId: "sidebar-nav-models" },
}
