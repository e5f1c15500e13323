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

export function setAdmissionState(
  run: ActiveRun,
  state: Admission["state"],
  reason?: Admission["reason"],
  outcome?: RunEnd["outcome"],
) {
  const { reason: _, waitReason: __, ...rest } = run.admission
  run.admission = { ...rest, state, updatedAt: Date.now(), ...(reason && { reason }) }
  saveRun({ ...run.admission, origin: run.origin, outcome, resumedFromRunId: run.resumedFromRunId })
  broadcast("chat.admission", run.admission)
}

/** Publishes why a running run is paused or, without a reason, that it continues. */
export function publishWaitReason(run: ActiveRun, waitReason?: string) {
  // The application ignores an admission that isn't newer than the last one.
  const updatedAt = Math.max(Date.now(), run.admission.updatedAt + 1)
  run.admission = { ...run.admission, updatedAt, waitReason }
  broadcast("chat.admission", run.admission)
}
