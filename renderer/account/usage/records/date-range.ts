/** The first and the last moment, in the platform's format. */
export type DateRange = readonly [start: string, end: string]

export const datePresets = ["today", "week", "month", "all"] as const
export type DatePreset = (typeof datePresets)[number]

const hourMs = 3_600_000

/** Returns local times, or null for "all". */
export function rangeOf(preset: DatePreset, now = new Date()): DateRange | null {
  const end = written(now)
  const since = (hours: number) => written(new Date(now.getTime() - hours * hourMs))
  switch (preset) {
    case "today":
      return [`${end.slice(0, 10)} 00:00:00`, end]
    case "week":
      return [since(168), end]
    case "month":
      return [since(720), end]
    case "all":
      return null
  }
}

/** "2026-12-31 09:41:07": Swedish dates have this form. */
const written = (time: Date) => time.toLocaleString("sv-SE")
