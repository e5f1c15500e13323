import { log } from "../../core/log.ts"
import { clockTime } from "./clock.ts"
import type { Job } from "./job.ts"
import { changeState, readJobs } from "./jobs-file.ts"
import { notifyFailure } from "./notify-failure.ts"
import { findRunLine, logRun, type RunLine } from "./run-log.ts"

/** Sends a run's result to the messenger, with retries for 10 minutes if it is unreachable. Never rejects. */
export async function sendReport(job: Job, line: RunLine) {
  const { channel, accountId, to } = job.delivery
  let reason: string | undefined
  try {
    if (!channel) throw new Error("Channel is required")
    if (!to) throw new Error("Recipient is required")
    // Imported on demand, since it loads all messengers.
    const { deliverReport } = await import("../channels/deliver-report.ts")
    await deliverReport({ channelId: channel, accountId, to }, reportText(job, line))
  } catch (error) {
    reason = (error as Error).message
  }
  try {
    const { sessionId: runId, jobId, sessionKey, runAtMs, action } = line
    if (reason)
      logRun({ jobId, sessionKey, runAtMs, action, ts: clockTime(), status: "error", error: reason })
    changeState(job.id, ({ unreported = [], lastStatus }) => ({
      unreported: unreported.filter(id => id !== runId),
      // The error of a failed run says more.
      ...(reason && lastStatus !== "error" && { lastStatus: "error", lastError: reason }),
      // Nobody was told, so the same failure is reported again.
      ...(reason && { toldFailure: undefined }),
    }))
    if (reason) notifyFailure(line.sessionKey, reason)
  } catch (error) {
    log.error(`The report of task ${job.id}: ${(error as Error).message}`)
  }
}

/**
 * Identifies a run's failure and its recipient, or returns undefined if the run has succeeded. A failure that repeats
 * with every run is reported only once, even if numbers in its text differ, such as seconds.
 */
export const failureKey = ({ delivery: { channel, accountId, to } }: Job, { error }: RunLine) =>
  error ? [channel, accountId, to, error.replace(/\d[\d.,]*/g, "")].join(" ") : undefined

const reportText = ({ name }: Job, { summary, error }: RunLine): string =>
  error ? `The task "${name}" failed: ${error}` : summary || `The task "${name}" is done.`

/** Sends the reports that were pending when the gateway last ended. */
export function sendPendingReports() {
  for (const job of readJobs()) {
    for (const runId of job.state.unreported ?? []) {
      const line = findRunLine(job.id, runId)
      if (line) sendReport(job, line)
    }
  }
}
