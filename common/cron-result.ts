import type { RunEndedEvent } from "./runtime-event.ts"

/** Reports that a scheduled task's run has ended. The agent's reply isn't included: it is in the chat's history. */
export interface CronResult {
  agentId: string
  jobId: string
  sessionKey: string
  runId?: string
  endedAt?: number
  status: RunEndedEvent["status"]
  errorText?: string
  /** Whether the history can be read. The main process doesn't check that. If the page can't read it, it shows so. */
  historyState: "available"
  /** Identifies the run, not a message: a report with the same id is a repeated one. */
  deliveryId: string
}
