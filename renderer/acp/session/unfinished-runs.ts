import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { currentAttempts } from "./memory.ts"
import { getSession, isShown, setSession } from "./state.ts"

/**
 * Replies that were running when the page began anew. It knows nothing of their prompts, so the host's reports tell
 * it, and at the end the session is loaded afresh.
 */

interface UnfinishedRun {
  generation: number
  onEnd: (report: AcpRunRecoveryEnvelope) => void
}

const runs = new Map<string, UnfinishedRun>()
/** Ends that came before anybody waited for them. */
const earlyEnds = new Map<string, AcpRunRecoveryEnvelope>()
const runKey = ({ sessionKey, generation }: { sessionKey: string; generation: number }) =>
  `${generation} ${sessionKey}`

export function watchUnfinishedRun(sessionKey: string, run: UnfinishedRun): void {
  const ended = earlyEnds.get(runKey({ sessionKey, ...run }))
  if (ended) run.onEnd(ended)
  else runs.set(sessionKey, run)
}

/** True when there was one. */
export function forgetUnfinishedRun(sessionKey: string): boolean {
  return runs.delete(sessionKey)
}

export function rememberEnd(report: AcpRunRecoveryEnvelope): void {
  if (report.state === "terminal") earlyEnds.set(runKey(report), report)
}

/** True when the report ended such a run, and nothing is left to do about it. */
export function endsUnfinishedRun(report: AcpRunRecoveryEnvelope): boolean {
  const { sessionKey, generation, messageId, promptAttemptId } = report
  const run = runs.get(sessionKey)
  if (run?.generation !== generation || !isShown(sessionKey, generation)) return false
  if (report.state === "terminal") {
    runs.delete(sessionKey)
    run.onEnd(report)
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
