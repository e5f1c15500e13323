/**
 * Decides whether and when to reconnect, from nothing but the values passed in. One function is
 * for the moment of scheduling and the other for the moment the delay has passed, when a start, a
 * stop or a disabled recovery may have made the attempt obsolete.
 */
export interface ReconnectLimits {
  maxAttempts: number
  /** Milliseconds before the first attempt. Each further delay is twice as long. */
  baseDelay: number
  /** Milliseconds. */
  maxDelay: number
}

export type ReconnectDecision =
  | { action: "skip"; reason: string }
  | { action: "already-scheduled" }
  | { action: "fail"; attempts: number; maxAttempts: number }
  | { action: "schedule"; nextAttempt: number; maxAttempts: number; delay: number }

interface ReconnectSituation extends ReconnectLimits {
  shouldReconnect: boolean
  hasReconnectTimer: boolean
  reconnectAttempts: number
}

export function decideReconnect(situation: ReconnectSituation): ReconnectDecision {
  const { reconnectAttempts: attempts, maxAttempts, baseDelay, maxDelay } = situation
  if (!situation.shouldReconnect) return { action: "skip", reason: "auto-reconnect disabled" }
  // Comes before the limit, so that the last permitted attempt isn't declared a failure while its
  // timer is still running.
  if (situation.hasReconnectTimer) return { action: "already-scheduled" }
  if (attempts >= maxAttempts) return { action: "fail", attempts, maxAttempts }
  // With a base of 1000 and a maximum of 30,000, attempts of 0, 1 and 4 give 1000, 2000 and
  // 16,000; 5 would give 32,000 and is capped.
  const delay = Math.min(baseDelay * 2 ** attempts, maxDelay)
  return { action: "schedule", nextAttempt: attempts + 1, maxAttempts, delay }
}

interface ScheduledReconnect {
  scheduledEpoch: number
  currentEpoch: number
  shouldReconnect: boolean
}

/** Returns why a reconnect that is due should be skipped, or undefined if it should take place. */
export function reconnectSkipReason({ scheduledEpoch, currentEpoch, shouldReconnect }: ScheduledReconnect) {
  if (!shouldReconnect) return "auto-reconnect disabled"
  if (scheduledEpoch === currentEpoch) return undefined
  return `stale reconnect callback (scheduledEpoch=${scheduledEpoch}, currentEpoch=${currentEpoch})`
}
