import { getChat } from "../state.ts"
import type { RunState } from "../types.ts"
import { isOver } from "./ended-runs.ts"
import { idleRunState } from "./slice.ts"

/** The turns in progress of sessions that aren't shown. */
export const backgroundRuns = new Map<string, RunState>()

/** A run of a session in the background has ended. Another message may be answered there already. */
export function syncCachedSessionRunIdle(sessionKey: string): void {
  const runId = backgroundRuns.get(sessionKey)?.activeRunId
  if (!runId || isOver(getChat(), runId)) backgroundRuns.set(sessionKey, idleRunState)
}
