/** The sections into which a workspace's chats are divided by age, in the order of the list. */
export const historyBuckets = ["today", "withinWeek", "withinMonth", "older"] as const
export type HistoryBucket = (typeof historyBuckets)[number]

const dayMs = 86_400_000

export const midnightBefore = (now: number) => new Date(now).setHours(0, 0, 0, 0)

export function historyBucketOf(
  activityMs: number,
  now: number,
  midnight = midnightBefore(now),
): HistoryBucket {
  if (!(activityMs > 0)) return "older"
  if (activityMs >= midnight) return "today"
  if (activityMs >= midnight - 7 * dayMs) return "withinWeek"
  return activityMs >= midnight - 30 * dayMs ? "withinMonth" : "older"
}
