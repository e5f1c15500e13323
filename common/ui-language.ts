import type { UiLanguage } from "./app-settings.ts"

const uiLanguages: readonly UiLanguage[] = ["en", "zh", "ja", "ru"]

/**
 * Returns the supported language for a locale such as "zh_TW" or "pt-BR", or `fallback` if there is none. Takes any
 * value, since settings files can contain anything.
 */
export function resolveUiLanguage(locale: unknown, fallback: UiLanguage = "en"): UiLanguage {
  const primary = (typeof locale === "string" ? locale : "").trim().toLowerCase().split(/[-_]/, 1)[0]
  return uiLanguages.find(language => language === primary) ?? fallback
}
