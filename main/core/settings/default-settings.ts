import type { AppSettings } from "../../../common/app-settings.ts"
import { defaultSharedSettings } from "../../../common/shared-settings.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"
import { detectSystemLanguage } from "./system-language.ts"

export const defaultSettings = (): Omit<AppSettings, "gatewayToken"> => ({
  ...defaultSharedSettings(resolveUiLanguage(detectSystemLanguage())),
  machineId: "",
  hasReportedInstall: false,
  skippedVersions: [],
  selectedBundles: ["productivity", "developer"],
  enabledSkills: [],
  disabledSkills: [],
})
