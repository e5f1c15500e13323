/** Formats a time as the platform does: local time without a zone, such as "2026-05-01 09:30:00". */
export function platformTime(time = Date.now()): string {
  const zone = new Date(time).getTimezoneOffset() * 60_000
  return new Date(time - zone).toISOString().slice(0, 19).replace("T", " ")
}

export const minutes = 60_000
export const days = 24 * 60 * minutes
