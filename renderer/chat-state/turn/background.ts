import { getChat } from "../state.ts"
import type { RunState, TurnFields } from "../types.ts"
import { isOver } from "./ended-runs.ts"
import { idleRunState } from "./slice.ts"

/** The turns in progress of sessions that aren't shown, and what went wrong there since. */
export const backgroundRuns = new Map<string, RunState & Partial<Pick<TurnFields, "error">>>()

/** A run of a session in the background has ended. Another message may be answered there already. */
export function syncCachedSessionRunIdle(sessionKey: string): void {
  const kept = backgroundRuns.get(sessionKey)
  const runId = kept?.activeRunId
  if (!runId || isOver(getChat(), runId)) backgroundRuns.set(sessionKey, { ...kept, ...idleRunState })
}
