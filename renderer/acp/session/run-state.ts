import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"

export function isRunActive({ state }: AcpRunRecoveryEnvelope): boolean {
  return state === "recovering" || state === "running"
}

/** Reasons that agents give for the normal end of a reply. */
const normalEnds = new Set(["stop", "end_turn", "completed", "done"])

export function isRunInterrupted({ state, reason }: AcpRunRecoveryEnvelope): boolean {
  return state === "terminal" && Boolean(reason) && !normalEnds.has(reason!.toLowerCase())
}
