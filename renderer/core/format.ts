const counted = (count: number, unit: string) => `${count} ${unit}${count === 1 ? "" : "s"} ago`

export function formatRelativeTime(date: Date, now = Date.now()): string {
  const seconds = Math.floor((now - date.getTime()) / 1000)
  const minutes = Math.floor(seconds / 60)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (seconds < 60) return "just now"
  if (minutes < 60) return counted(minutes, "minute")
  if (hours < 24) return counted(hours, "hour")
  if (days < 7) return counted(days, "day")
  return date.toLocaleDateString()
}

/** 1234567.891 becomes "1,234,567.891": texts keep their digits, unlike numbers in a number format. */
export function formatThousands(value: number | string | null | undefined): string {
  const text = String(value ?? "")
  if (text === "NaN") return ""
  const [whole = "", ...rest] = text.split(".")
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...rest].join(".")
}
