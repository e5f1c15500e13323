import { app } from "#shell"

export function detectSystemLanguage(): string {
  return (
    app.getPreferredSystemLanguages?.()[0] ||
    app.getLocale?.() ||
    new Intl.PluralRules().resolvedOptions().locale ||
    "en"
  )
}
