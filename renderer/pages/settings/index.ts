import { Settings } from "lucide-react"
import { useProvidersStore } from "../../core/stores/providers.ts"
import type { Page } from "../page.ts"

export const settingsPage: Page = {
  path: "/settings/*",
  load: async () => (await import("./settings-page.tsx")).SettingsPage,
  sidebar: { icon: Settings, label: "settings", testId: "sidebar-nav-settings" },
  on: {
    // A sign-in can still succeed when its dialog was closed.
    "oauth:success": () => useProvidersStore.getState().refreshProviderSnapshot(),
  },
}
