import type { RunEnd } from "../protocol/run-events.ts"
import { broadcast } from "../server/connection.ts"
import type { ActiveRun } from "./active-run.ts"
import { lastSequence, saveRun } from "./runs-table.ts"

/** How far the gateway is with one accepted prompt. */
export type Admission = {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"
  /** The order of acceptance, also over restarts. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?:
    | "no_effective_progress"
    | "time_budget_exceeded"
    | "user_cancelled"
    | "gateway_interrupted"
    | "queued_behind_active_work"
}

let sequence = 0

export function newAdmission(idempotencyKey: string, runId: string, sessionKey: string): Admission {
  sequence = Math.max(sequence, lastSequence()) + 1
  const now = Date.now()
  return { idempotencyKey, runId, sessionKey, state: "accepted", sequence, acceptedAt: now, updatedAt: now }
}

export function admit(
  run: ActiveRun,
  state: Admission["state"],
  reason?: Admission["reason"],
  outcome?: RunEnd["outcome"],
) {
  const { reason: _, ...rest } = run.admission
  run.admission = { ...rest, state, updatedAt: Date.now(), ...(reason && { reason }) }
  saveRun({ ...run.admission, origin: run.origin, outcome, resumedFromRunId: run.resumedFromRunId })
  broadcast("chat.admission", run.admission)
}
