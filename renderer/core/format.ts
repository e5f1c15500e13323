import i18next from "i18next"

/**
 * Returns the locale for dates without words: for English the system's, since countries that use English write dates
 * differently. Those with the names of months need `formatTime`.
 */
export const dateLocale = () => (i18next.language === "en" ? undefined : i18next.language)

/** The formatter for the last language. Cached, since creating one takes longer than rendering the rest of a card. */
let cached: { language: string; formatter: Intl.RelativeTimeFormat } | undefined

function ago(count: number, unit: Intl.RelativeTimeFormatUnit): string {
  const { language } = i18next
  if (cached?.language !== language) cached = { language, formatter: new Intl.RelativeTimeFormat(language) }
  return cached.formatter.format(-count, unit)
}

/** Returns how long ago something was, in the user's language. After a week, returns the date. */
export function formatRelativeTime(date: Date, now = Date.now()): string {
  const seconds = Math.floor((now - date.getTime()) / 1000)
  const minutes = Math.floor(seconds / 60)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (seconds < 60) return i18next.t("common:time.justNow")
  if (minutes < 60) return ago(minutes, "minute")
  if (hours < 24) return ago(hours, "hour")
  if (days < 7) return ago(days, "day")
  return date.toLocaleDateString(dateLocale())
}

/** Inserts thousands separators: "1,234,567.891". Keeps all decimals, which `Intl.NumberFormat` would round. */
export function formatThousands(value: number | string | null | undefined): string {
  const text = String(value ?? "")
  if (text === "NaN") return ""
  const [whole = "", ...rest] = text.split(".")
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...rest].join(".")
}
