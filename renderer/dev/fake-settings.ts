/*
 * Keeps the settings both in memory and in the browser's local storage. Stored values are laid
 * over the defaults at load, so a setting missing from the storage still has a value.
 */
import type { AppSettings } from "../../common/app-settings.ts"
import type { HostService } from "../../common/host-api.ts"
import { defaultRendererSettings } from "../core/stores/settings-fields.ts"

const storageKey = "fake-bridge-settings"

/**
 * Takes out two renderer settings, so that "shared" holds only the others.
 */
const { sidebarWidth, setupComplete, ...shared } = defaultRendererSettings
const defaults: AppSettings = {
  ...shared,
  machineId: "",
  hasReportedInstall: false,
  gatewayToken: "tessro-fake-token",
  skippedVersions: [],
  selectedBundles: ["productivity", "developer"],
  enabledSkills: [],
  disabledSkills: [],
}

// Settings survive a reload, as they do in the application.
let settings: AppSettings = { ...defaults, ...JSON.parse(localStorage.getItem(storageKey) ?? "{}") }

/**
 * Every change passes through here, which keeps memory and storage equal; resetting therefore
 * overwrites the stored values too.
 */
function storeSettings(next: AppSettings): AppSettings {
  settings = next
  localStorage.setItem(storageKey, JSON.stringify(settings))
  return settings
}

export const fakeSettings: HostService<"settings"> = {
  getAll: () => settings,
  get: ({ key }) => settings[key],
  set({ key, value }) {
    storeSettings({ ...settings, [key]: value })
    return { success: true }
  },
  setMany: ({ patch }) => ({ success: true, settings: storeSettings({ ...settings, ...patch }) }),
  reset: () => ({ success: true, settings: storeSettings(defaults) }),
}
