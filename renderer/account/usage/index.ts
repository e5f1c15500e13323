import { ChartColumn } from "lucide-react"
import type { Page } from "../../pages/page.ts"

export const usagePage: Page = {
  path: "/models",
  load: async () => (await import("./usage-records-page.tsx")).UsageRecordsPage,
  sidebar: { icon: ChartColumn, label: "models", testId: "sidebar-nav-models" },
}
