import type { RunState, TurnFields } from "../types.ts"

export const idleRunState: RunState = {
  sending: false,
  activeRunId: null,
  pendingFinal: false,
  lastUserMessageAt: null,
  streamingText: "",
  streamingMessage: null,
  streamingTools: [],
  pendingToolImages: [],
}

export const initialTurn: TurnFields = { ...idleRunState, error: null, runError: null }

export const isBusy = ({
  sending,
  activeRunId,
  pendingFinal,
}: Pick<RunState, "sending" | "activeRunId" | "pendingFinal">): boolean =>
  sending || activeRunId !== null || pendingFinal

/** Returns only the fields of the turn, to store them while another session is open. */
export function runStateOf(state: RunState): RunState {
  const fields = Object.keys(idleRunState) as (keyof RunState)[]
  return Object.fromEntries(fields.map(field => [field, state[field]])) as unknown as RunState
}
