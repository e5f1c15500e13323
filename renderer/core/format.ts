import i18next from "i18next"

/** English is read in many countries: how dates look there, the system knows. */
export const dateLocale = () => (i18next.language === "en" ? undefined : i18next.language)

/** To make one takes longer than all the rest of a card. */
let format: { language: string; write: Intl.RelativeTimeFormat } | undefined

function ago(count: number, unit: Intl.RelativeTimeFormatUnit): string {
  const { language } = i18next
  if (format?.language !== language) format = { language, write: new Intl.RelativeTimeFormat(language) }
  return format.write.format(-count, unit)
}

/** In the user's language: it stands on cards between words of theirs. */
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

/** 1234567.891 becomes "1,234,567.891": texts keep their digits, unlike numbers in a number format. */
export function formatThousands(value: number | string | null | undefined): string {
  const text = String(value ?? "")
  if (text === "NaN") return ""
  const [whole = "", ...rest] = text.split(".")
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...rest].join(".")
}
