/** Parses "2026-12-31 18:30:00", which the platform writes by its own clock. Returns NaN if it isn't a time. */
export function platformTime(text: string, utcOffset: string): number {
  const time = text.trim().replace(" ", "T")
  const hasZone = /(?:Z|[+-]\d\d:?\d\d)$/i.test(time)
  return Date.parse(hasZone ? time : time + utcOffset)
}
