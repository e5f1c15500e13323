/** 2026-01-05 09:03:07 by the user's clock. */
export function timeText(time: number): string {
  const date = new Date(time)
  if (!time || Number.isNaN(date.getTime())) return ""
  const two = (part: number) => String(part).padStart(2, "0")
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join("-")
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(":")}`
}
