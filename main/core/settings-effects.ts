import type { AppSettings } from "../../common/app-settings.ts"
import { proxyKeys } from "./proxy-url.ts"

/** What else has to happen when a setting was changed. Each is filled by whoever owns it; a missing one is skipped. */
export interface SettingsEffects {
  proxyChanged?(settings: AppSettings): void | Promise<void>
  launchAtStartupChanged?(): void | Promise<void>
  /** Without a language the stored one applies. */
  languageChanged?(language?: string): void | Promise<void>
}

export function touchesProxy(patch: Partial<AppSettings>): boolean {
  return proxyKeys.some(key => Object.hasOwn(patch, key))
}

export async function applySettingsEffects(
  effects: SettingsEffects,
  patch: Partial<AppSettings>,
  settings: AppSettings,
): Promise<void> {
  if (touchesProxy(patch)) await effects.proxyChanged?.(settings)
  if (Object.hasOwn(patch, "launchAtStartup")) await effects.launchAtStartupChanged?.()
  if (Object.hasOwn(patch, "language")) {
    await effects.languageChanged?.(typeof patch.language === "string" ? patch.language : undefined)
  }
}
