import { app } from "#shell"

export function detectSystemLanguage(): string {
  return (
    app.getPreferredSystemLanguages?.()[0] ||
    app.getLocale?.() ||
    Intl.DateTimeFormat().resolvedOptions().locale ||
    "en"
  )
}
