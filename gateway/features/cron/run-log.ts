import { rmSync } from "node:fs"
import { readTextIfExists } from "../../core/files/edit-json-file.ts"
import { replaceFile } from "../../core/files/replace-file.ts"
import { gatewayPath } from "../../core/paths.ts"
import { cachedJobs } from "./jobs-file.ts"

const maxLines = 200

export type TaskRun = {
  jobId: string
  sessionKey: string
  runId: string
  runAtMs: number
}

export type RunResult = {
  status: "ok" | "error"
  /** The agent's last reply, if the run has succeeded. */
  summary?: string
  /** Why the run has failed. */
  error?: string
  durationMs?: number
  provider?: string
  model?: string
}

export type RunLine = Omit<TaskRun, "runId"> &
  RunResult & {
    action: "finished"
    ts: number
    /** The run's id, not the transcript's: the application distinguishes the lines by it. */
    sessionId: string
  }

/**
 * The reason why a run's report wasn't delivered. Has no `sessionId`, since two lines with the same one would count as
 * one.
 */
type FailedReport = Omit<RunLine, "sessionId">

const file = (jobId: string) => gatewayPath("cron", "runs", `${jobId}.jsonl`)

const linesOf = (jobId: string) => readTextIfExists(file(jobId))?.split("\n").filter(Boolean) ?? []

export function logRun(line: RunLine | FailedReport) {
  // A task's log is deleted with the task, and the last line of its run must not restore it.
  if (!cachedJobs().some(({ id }) => id === line.jobId)) return
  const lines = [...linesOf(line.jobId), JSON.stringify(line)].slice(-maxLines)
  replaceFile(file(line.jobId), `${lines.join("\n")}\n`, { mode: 0o600 })
}

export const removeLog = (jobId: string) => rmSync(file(jobId), { force: true })

/** Returns the result of the latest run. Lines about failed reports have no `sessionId`. */
export const latestRunLine = (jobId: string) => lastLineWith(jobId, '"sessionId"')

/** Returns the result of a run, or undefined if it hasn't ended, or is too old to be in the log. */
export const findRunLine = (jobId: string, runId: string) => lastLineWith(jobId, runId)

function lastLineWith(jobId: string, part: string): RunLine | undefined {
  const text = linesOf(jobId).findLast(line => line.includes(part))
  return text === undefined ? undefined : (JSON.parse(text) as RunLine)
}
