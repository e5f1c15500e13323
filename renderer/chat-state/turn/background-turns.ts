import { getChat } from "../chat-store.ts"
import type { RunState, TurnFields } from "../types.ts"
import { isRunOver } from "./ended-runs.ts"
import { idleRunState } from "./turn-fields.ts"

/** The turns of sessions that aren't open, by session key, with the latest error in each. */
export const backgroundTurns = new Map<string, RunState & Partial<Pick<TurnFields, "error">>>()

/**
 * Marks a session in the background as idle, unless another message is already being answered there. To be called when
 * one of its runs has ended.
 */
export function syncCachedSessionRunIdle(sessionKey: string): void {
  const kept = backgroundTurns.get(sessionKey)
  const runId = kept?.activeRunId
  if (!runId || isRunOver(getChat(), runId)) backgroundTurns.set(sessionKey, { ...kept, ...idleRunState })
}
