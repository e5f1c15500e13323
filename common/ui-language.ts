import type { UiLanguage } from "./app-settings.ts"

const uiLanguages: readonly UiLanguage[] = ["en", "zh", "ja", "ru"]

/** The offered language that a locale such as "zh_TW" or "pt-BR" stands for. */
export function resolveUiLanguage(
  locale: string | null | undefined,
  fallback: UiLanguage = "en",
): UiLanguage {
  const primary = (locale ?? "").trim().toLowerCase().split(/[-_]/, 1)[0]
  return uiLanguages.find(language => language === primary) ?? fallback
}
