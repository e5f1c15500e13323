export type ChatAdmissionState = "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"

export type ChatAdmissionReason =
  | "no_effective_progress"
  | "time_budget_exceeded"
  | "user_cancelled"
  | "gateway_interrupted"
  | "queued_behind_active_work"

/**
 * The gateway's record of a prompt that it has accepted: queued, running or over. The gateway can send more fields than
 * these.
 */
export interface ChatAdmission {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: ChatAdmissionState
  /** Numbers the accepted prompts: the latest one has the highest number. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?: ChatAdmissionReason
  /** Why the reply is paused at the moment, as a sentence of the gateway. */
  waitReason?: string
}
