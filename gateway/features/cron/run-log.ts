import { rmSync } from "node:fs"
import { readText } from "../../core/files/edit-json-file.ts"
import { replaceFile } from "../../core/files/write-file-atomic.ts"
import { homePath } from "../../core/paths.ts"
import { knownJobs } from "./jobs-file.ts"

const keptLines = 200

export type TaskRun = {
  jobId: string
  sessionKey: string
  /** That of the run, not of the transcript: the application tells the lines apart by it. */
  sessionId: string
  runAtMs: number
}

export type RunResult = {
  status: "ok" | "error"
  /** What the agent said last. */
  summary?: string
  error?: string
  durationMs?: number
  provider?: string
  model?: string
}

export type RunLine = TaskRun & RunResult & { action: "finished"; ts: number }

/** Says why the report of a run did not arrive. Two lines with one `sessionId` would be taken for one. */
type FailedReport = Omit<RunLine, "sessionId">

const file = (jobId: string) => homePath("cron", "runs", `${jobId}.jsonl`)

const linesOf = (jobId: string) => readText(file(jobId))?.split("\n").filter(Boolean) ?? []

export function logRun(line: RunLine | FailedReport) {
  // The log of a deleted task went along with it, and a last line must not bring it back.
  if (!knownJobs().some(({ id }) => id === line.jobId)) return
  const lines = [...linesOf(line.jobId), JSON.stringify(line)].slice(-keptLines)
  replaceFile(file(line.jobId), `${lines.join("\n")}\n`, { mode: 0o600 })
}

export const removeLog = (jobId: string) => rmSync(file(jobId), { force: true })

/** The result of the latest run. The line of a report that did not arrive has no such id. */
export const latestRunLine = (jobId: string) => findRunLine(jobId, '"sessionId"')

export function findRunLine(jobId: string, runId: string): RunLine | undefined {
  const text = linesOf(jobId).findLast(line => line.includes(runId))
  return text === undefined ? undefined : (JSON.parse(text) as RunLine)
}
