import type { RunEndedEvent } from "./runtime-event.ts"

/** The end of a scheduled task's run. */
export interface CronResult {
  agentId: string
  jobId: string
  sessionKey: string
  runId?: string
  endedAt?: number
  status: RunEndedEvent["status"]
  errorText?: string
  historyState: "available"
  /** Tells two reports of the same run apart from two runs. */
  deliveryId: string
}
