export type ChatAdmissionState = "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"

export type ChatAdmissionReason =
  | "no_effective_progress"
  | "time_budget_exceeded"
  | "user_cancelled"
  | "gateway_interrupted"
  | "queued_behind_active_work"

/** The state of a chat turn that the gateway has accepted. The gateway can send more fields than these. */
export interface ChatAdmission {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: ChatAdmissionState
  /** Numbers the accepted turns: the latest one has the highest number. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?: ChatAdmissionReason
  /** Why a running turn is paused at the moment, as a sentence of the gateway. */
  waitReason?: string
}
