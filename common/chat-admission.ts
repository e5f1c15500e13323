export type ChatAdmissionState = "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"

export type ChatAdmissionReason =
  | "no_effective_progress"
  | "time_budget_exceeded"
  | "user_cancelled"
  | "gateway_interrupted"
  | "queued_behind_active_work"

/** What became of one chat turn that the gateway accepted. It may hold more fields than these. */
export interface ChatAdmission {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: ChatAdmissionState
  /** Grows with each change of the same turn. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?: ChatAdmissionReason
  /** Why a running turn only waits at the moment, in the gateway's words. */
  waitReason?: string
}
