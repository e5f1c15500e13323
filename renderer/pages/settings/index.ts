import { Settings } from "lucide-react"
import { useProvidersStore } from "../../core/stores/providers.ts"
import type { PageDefinition } from "../page-definition.ts"

export const settingsPage: PageDefinition = {
  path: "/settings/*",
  load: async () => (await import("./settings-page.tsx")).SettingsPage,
  sidebar: { icon: Settings, label: "settings", testId: "sidebar-nav-settings" },
  on: {
    // A sign-in can still succeed when its dialog was closed.
    "oauth:success": () => useProvidersStore.getState().refreshProviderSnapshot(),
  },
}
