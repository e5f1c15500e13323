import type { AppSettings } from "../app-settings.ts"

export type SettingsKey = keyof AppSettings

export interface SettingsActions {
  /**
   * `damagedFile` is the new path of a corrupt settings file, which the defaults have replaced. Only the first response
   * has it.
   */
  getAll(): AppSettings & { damagedFile?: string }
  get(payload: { key: SettingsKey }): AppSettings[SettingsKey]
  set(payload: { key: SettingsKey; value: unknown }): { success: true }
  setMany(payload: { patch: Partial<AppSettings> }): { success: true; settings: AppSettings }
  reset(): { success: true; settings: AppSettings }
}
