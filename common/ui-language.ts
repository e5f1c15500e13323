import type { UiLanguage } from "./app-settings.ts"

const uiLanguages: readonly UiLanguage[] = ["en", "zh", "ja", "ru"]

/** The offered language that a locale such as "zh_TW" or "pt-BR" stands for. Settings files may hold anything. */
export function resolveUiLanguage(locale: unknown, fallback: UiLanguage = "en"): UiLanguage {
  const primary = (typeof locale === "string" ? locale : "").trim().toLowerCase().split(/[-_]/, 1)[0]
  return uiLanguages.find(language => language === primary) ?? fallback
}
