import i18next from "i18next"
import { dateLocale } from "./format.ts"

/** The formatter for the last language. Cached, since creating one takes longer than rendering the rest of a card. */
let cached: { language: string; formatter: Intl.DateTimeFormat } | undefined

/** Returns day and time as the user writes them, or undefined if the date is invalid. */
export function formatTime(time: Date): string | undefined {
  if (Number.isNaN(time.getTime())) return undefined
  const { language } = i18next
  if (cached?.language !== language) {
    cached = {
      language,
      formatter: new Intl.DateTimeFormat(dateLocale(), { dateStyle: "medium", timeStyle: "short" }),
    }
  }
  return cached.formatter.format(time)
}
