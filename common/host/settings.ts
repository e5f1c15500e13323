import type { AppSettings } from "../app-settings.ts"

export type SettingsKey = keyof AppSettings

export interface SettingsActions {
  /** `damagedFile` names the file that could not be read, so that the defaults hold. It is told once. */
  getAll(): AppSettings & { damagedFile?: string }
  get(payload: { key: SettingsKey }): AppSettings[SettingsKey]
  set(payload: { key: SettingsKey; value: unknown }): { success: true }
  setMany(payload: { patch: Partial<AppSettings> }): { success: true; settings: AppSettings }
  reset(): { success: true; settings: AppSettings }
}
