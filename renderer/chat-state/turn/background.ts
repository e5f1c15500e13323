import { getChat } from "../state.ts"
import type { RunState, TurnFields } from "../types.ts"
import { isOver } from "./ended-runs.ts"
import { idleRunState } from "./slice.ts"

/** The turns of sessions that aren't open, by session key, with the latest error in each. */
export const backgroundRuns = new Map<string, RunState & Partial<Pick<TurnFields, "error">>>()

/**
 * To be called when a run of a session in the background has ended. If another message is already being answered there,
 * nothing changes.
 */
export function syncCachedSessionRunIdle(sessionKey: string): void {
  const kept = backgroundRuns.get(sessionKey)
  const runId = kept?.activeRunId
  if (!runId || isOver(getChat(), runId)) backgroundRuns.set(sessionKey, { ...kept, ...idleRunState })
}
