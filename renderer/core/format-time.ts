import i18next from "i18next"

/** The formatter for the last language. Cached, since creating one takes longer than rendering the rest of a card. */
let cached: { language: string; formatter: Intl.DateTimeFormat } | undefined

/**
 * Returns the user's own English, such as "en-GB". The system's locale wouldn't do: it may be of another language, which
 * would put "3 янв." into an English text, and a browser without language packs always has "en-US".
 */
const localeFor = (language: string) =>
  (language === "en" && navigator.languages.find(name => /^en\b/.test(name))) || language

/** Returns day and time as the user writes them, or undefined if the date is invalid. */
export function formatTime(time: Date): string | undefined {
  if (Number.isNaN(time.getTime())) return undefined
  const { language } = i18next
  if (cached?.language !== language) {
    cached = {
      language,
      formatter: new Intl.DateTimeFormat(localeFor(language), { dateStyle: "medium", timeStyle: "short" }),
    }
  }
  return cached.formatter.format(time)
}
