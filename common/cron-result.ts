import type { RunEndedEvent } from "./runtime-event.ts"

/** The result of a scheduled task's run. */
export interface CronResult {
  agentId: string
  jobId: string
  sessionKey: string
  runId?: string
  endedAt?: number
  status: RunEndedEvent["status"]
  errorText?: string
  historyState: "available"
  /** Identifies the run, so that a repeated report isn't taken for another run. */
  deliveryId: string
}
