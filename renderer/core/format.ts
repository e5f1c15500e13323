import i18next from "i18next"

const ago = (count: number, unit: Intl.RelativeTimeFormatUnit) =>
  new Intl.RelativeTimeFormat(i18next.language, { numeric: count ? "always" : "auto" }).format(-count, unit)

/** In the user's language: it stands on cards between words of theirs. */
export function formatRelativeTime(date: Date, now = Date.now()): string {
  const seconds = Math.floor((now - date.getTime()) / 1000)
  const minutes = Math.floor(seconds / 60)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (seconds < 60) return ago(0, "second").replace(/^now$/, "just now")
  if (minutes < 60) return ago(minutes, "minute")
  if (hours < 24) return ago(hours, "hour")
  if (days < 7) return ago(days, "day")
  return date.toLocaleDateString()
}

/** 1234567.891 becomes "1,234,567.891": texts keep their digits, unlike numbers in a number format. */
export function formatThousands(value: number | string | null | undefined): string {
  const text = String(value ?? "")
  if (text === "NaN") return ""
  const [whole = "", ...rest] = text.split(".")
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...rest].join(".")
}
