import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { currentAttempts } from "./memory.ts"
import { isBrokenOff, isRunActive } from "./run-state.ts"
import { getSession, isShown, setSession } from "./state.ts"

/**
 * Replies that were running when the page began anew. It knows nothing of their prompts, so the host's reports tell
 * it, and at the end the session is loaded afresh.
 */

export interface RunEnd {
  isBrokenOff: boolean
}

interface UnfinishedRun {
  generation: number
  onEnd: (end: RunEnd) => void
}

const runs = new Map<string, UnfinishedRun>()

export function watchUnfinishedRun(sessionKey: string, run: UnfinishedRun): void {
  runs.set(sessionKey, run)
}

/** True when there was one. */
export function forgetUnfinishedRun(sessionKey: string): boolean {
  return runs.delete(sessionKey)
}

/** True when the report ended such a run, and nothing is left to do about it. */
export function endsUnfinishedRun(report: AcpRunRecoveryEnvelope): boolean {
  const { sessionKey, generation, messageId, promptAttemptId } = report
  const run = runs.get(sessionKey)
  if (run?.generation !== generation || !isShown(sessionKey, generation)) return false
  if (!isRunActive(report)) runs.delete(sessionKey)
  if (report.state === "terminal") {
    run.onEnd({ isBrokenOff: isBrokenOff(report) && !getSession().cancelling })
    return true
  }
  if (!currentAttempts.has(sessionKey)) {
    // From now on it is followed like a prompt of this page.
    currentAttempts.set(sessionKey, { sessionKey, generation, messageId, promptAttemptId })
    const { turnTimingsByUserMessageId: timings } = getSession()
    setSession({ turnTimingsByUserMessageId: { ...timings, [messageId]: runningTiming() } })
  }
  return false
}

export function runningTiming() {
  return { source: "live", status: "running", startedAtMs: Date.now() } as const
}
