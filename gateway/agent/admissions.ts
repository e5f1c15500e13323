import type { RunEnd } from "../protocol/run-events.ts"
import { broadcast } from "../server/connection.ts"
import type { ActiveRun } from "./active-run.ts"
import { type Admission, lastSequence, saveRun } from "./runs-table.ts"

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
