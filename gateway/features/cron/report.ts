import { log } from "../../core/log.ts"
import { clockTime } from "./clock.ts"
import type { Job } from "./job.ts"
import { changeState, readJobs } from "./jobs-file.ts"
import { tellFailure } from "./notify-failure.ts"
import { findRunLine, logRun, type RunLine } from "./run-log.ts"

/** Brings the result of a run to the messenger, for minutes when that cannot be reached. */
export async function report(job: Job, line: RunLine) {
  const { channel, accountId, to } = job.delivery
  let reason: string | undefined
  try {
    if (!channel) throw new Error("Channel is required")
    if (!to) throw new Error("Recipient is required")
    // Not at the start: it brings all messengers with it.
    const { deliverReport } = await import("../channels/deliver-report.ts")
    await deliverReport({ channelId: channel, accountId, to }, reportText(job, line))
  } catch (error) {
    reason = (error as Error).message
  }
  try {
    const { jobId, sessionKey, runAtMs, action } = line
    if (reason)
      logRun({ jobId, sessionKey, runAtMs, action, ts: clockTime(), status: "error", error: reason })
    changeState(job.id, ({ unreported = [], lastStatus }) => ({
      unreported: unreported.filter(id => id !== line.sessionId),
      // A run that failed has the better reason.
      ...(reason && lastStatus !== "error" && { lastStatus: "error", lastError: reason }),
      ...(reason && { toldFailure: undefined }),
    }))
    if (reason) tellFailure(line.sessionKey, reason)
  } catch (error) {
    log.error(`The report of task ${job.id}: ${(error as Error).message}`)
  }
}

/**
 * Names a failure and who hears of it: the same at every run is told once, also when its text counts seconds. What an
 * agent says is always new.
 */
export const failureTold = ({ delivery: { channel, accountId, to } }: Job, { summary, error }: RunLine) =>
  error && !summary ? [channel, accountId, to, error.replace(/\d[\d.,]*/g, "")].join(" ") : undefined

function reportText({ name }: Job, { summary, error }: RunLine): string {
  if (error) return [summary, `The task "${name}" failed: ${error}`].filter(Boolean).join("\n\n")
  return summary || `The task "${name}" is done.`
}

/** Reports that were on their way when the program ended. */
export function sendLeftOver() {
  for (const job of readJobs()) {
    for (const runId of job.state.unreported ?? []) {
      const line = findRunLine(job.id, runId)
      if (line) report(job, line)
    }
  }
}
