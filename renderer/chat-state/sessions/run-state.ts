import { getChat, idleRunState, setChat } from "../state.ts"
import type { RunState } from "../types.ts"
import { backgroundRuns } from "./memory.ts"

export const isBusy = ({ sending, activeRunId, pendingFinal }: RunState): boolean =>
  sending || activeRunId !== null || pendingFinal

export function runStateOf(state: RunState): RunState {
  const fields = Object.keys(idleRunState) as (keyof RunState)[]
  return Object.fromEntries(fields.map(field => [field, state[field]])) as unknown as RunState
}

/** The run of a session in the background has ended. */
export function syncCachedSessionRunIdle(sessionKey: string): void {
  backgroundRuns.set(sessionKey, idleRunState)
}

const finishedStatuses = ["done", "completed", "finished", "failed", "error", "aborted", "cancelled"]

/** Ends a turn whose end was missed, once the gateway lists its session as finished. */
export function reconcileRunState(): void {
  const { currentSessionKey, sessions, lastUserMessageAt, ...state } = getChat()
  const session = sessions.find(({ key }) => key === currentSessionKey)
  if (!session || !isBusy({ ...state, lastUserMessageAt })) return
  const { hasActiveRun, status = "", updatedAt } = session
  const isOlder = lastUserMessageAt !== null && updatedAt !== undefined && updatedAt < lastUserMessageAt
  if (!isOlder && (hasActiveRun === false || finishedStatuses.includes(status))) setChat(idleRunState)
}
