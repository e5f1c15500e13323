import { Settings } from "lucide-react"
import type { Page } from "../../pages/page.ts"

export const settingsPage: Page = {
  path: "/settings/*",
  load: async () => (await import("./settings-page.tsx")).SettingsPage,
  sidebar: { icon: Settings, label: "settings", testId: "sidebar-nav-settings" },
}
