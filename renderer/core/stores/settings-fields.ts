import { defaultSharedSettings, type SharedSettings } from "../../../common/shared-settings.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"

export interface RendererSettings extends SharedSettings {
  /** Pixels. */
  sidebarWidth: number
  /** Whether the setup wizard was finished or skipped. */
  setupComplete: boolean
}

export const defaultRendererSettings: RendererSettings = {
  ...defaultSharedSettings(resolveUiLanguage(navigator.language)),
  sidebarWidth: 280,
  setupComplete: false,
}

export const clampSidebarWidth = (width: number) => Math.min(420, Math.max(220, Math.round(width)))

/** Reads settings that were stored. Leaves out invalid ones, so that their defaults apply. */
export function parseSettings(source: unknown): Partial<RendererSettings> {
  const { language, sidebarWidth, ...fields } = pickSettings(source)
  return {
    ...fields,
    ...(language && { language: resolveUiLanguage(language) }),
    ...(sidebarWidth !== undefined && { sidebarWidth: clampSidebarWidth(sidebarWidth) }),
  }
}

/** Returns those of an object's fields that are settings of the page and have the right type. */
export function pickSettings(source: unknown): Partial<RendererSettings> {
  const values = (source ?? {}) as Record<string, unknown>
  const usable = Object.entries(defaultRendererSettings).filter(
    ([key, defaultValue]) => typeof values[key] === typeof defaultValue,
  )
  return Object.fromEntries(usable.map(([key]) => [key, values[key]]))
}
