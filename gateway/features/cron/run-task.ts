import { randomUUID } from "node:crypto"
import { failureText } from "../../agent/failures.ts"
import { acceptRun, cancelRuns } from "../../agent/run.ts"
import { refreshConfig } from "../../config/config.ts"
import { findAgent } from "../../config/find-agent.ts"
import { openChat } from "./chat.ts"
import { clockTime } from "./clock.ts"
import { type Job, scheduleOf, sessionKeyOf } from "./job.ts"
import { changeState, findJob } from "./jobs-file.ts"
import { tellFailure } from "./notify-failure.ts"
import { failureTold, report } from "./report.ts"
import { findRunLine, logRun, type RunLine, type RunResult, type TaskRun } from "./run-log.ts"
import { resultOf, wasInterrupted } from "./run-result.ts"
import { lastTime } from "./schedule.ts"

const lateMs = 60 * 60_000

/** What is going, by the id of the task. */
const running = new Map<string, TaskRun>()

export const isRunning = (jobId: string) => running.has(jobId)

/** Begins a run and answers its id. Throws when it could not be noted, and has then begun nothing. */
export function startTask(job: Job, { wasDue = false } = {}): string {
  const run = {
    jobId: job.id,
    sessionId: randomUUID(),
    sessionKey: sessionKeyOf(job),
    runAtMs: clockTime(),
  }
  changeState(job.id, () => ({
    nextRunAtMs: undefined,
    runningAtMs: run.runAtMs,
    runningId: run.sessionId,
  }))
  running.set(job.id, run)
  try {
    requireAgent(job.agentId)
    if (!job.payload.message.trim()) throw new Error("The task does not say what to do")
    openChat(job)
    acceptRun({
      sessionKey: run.sessionKey,
      runId: run.sessionId,
      origin: "task",
      wasDue,
      text: wasDue ? messageAt(run.runAtMs, job) : job.payload.message,
      // All runs share one chat, and each begins as if it were the first.
      beginsAnew: true,
      onEnd: (end, { stop }) => settle(run, resultOf(run, end, stop.signal.reason)),
    })
  } catch (error) {
    const message = failureText(error)
    settle(run, { status: "error", error: message })
    tellFailure(run.sessionKey, message, run.sessionId)
  }
  return run.sessionId
}

/** On Monday "this week" is another one than on the Friday evening on which the task was due. */
function messageAt(now: number, job: Job): string {
  const { message } = job.payload
  const due = lastTime(scheduleOf(job), now)
  if (now - due < lateMs) return message
  const time = new Date(due).toLocaleString("en", { dateStyle: "full", timeStyle: "short" })
  return `${message}\n\n(This was due on ${time}, when the computer was off or busy.)`
}

/** Before anything is written for it: a folder would bring a deleted agent back. */
function requireAgent(id = "main") {
  refreshConfig()
  if (id !== "main" && !findAgent(id))
    throw new Error(`The agent "${id}" no longer exists. Choose another one for this task.`)
}

/** Notes how a run ended. All of it is on disk when this returns: the application asks for it right away. */
function settle(run: TaskRun, result: RunResult) {
  running.delete(run.jobId)
  const line: RunLine = { ...run, action: "finished", ts: clockTime(), ...result }
  logRun(line)
  takeOver(line)
}

function takeOver(line: RunLine) {
  const job = findJob(line.jobId)
  if (!job) return
  const toldFailure = failureTold(job, line)
  const isKnown = toldFailure !== undefined && toldFailure === job.state.toldFailure
  const isAnnounced = job.delivery.mode === "announce" && !isKnown
  changeState(line.jobId, ({ unreported = [] }) => ({
    runningAtMs: undefined,
    runningId: undefined,
    lastRunAtMs: line.runAtMs,
    lastStatus: line.status,
    lastError: line.error,
    lastDurationMs: line.durationMs,
    ...(isAnnounced && { unreported: [...unreported, line.sessionId], toldFailure }),
  }))
  if (isAnnounced) report(job, line)
}

/** For a task that the program's end has cut: only the file still takes it for a running one. */
export function settleCut(job: Job) {
  const { runningAtMs = clockTime(), runningId = randomUUID() } = job.state
  const run = { jobId: job.id, sessionId: runningId, sessionKey: sessionKeyOf(job), runAtMs: runningAtMs }
  // It can have come to its end right before.
  const line = findRunLine(job.id, runningId)
  if (line) takeOver(line)
  else settle(run, { status: "error", error: wasInterrupted })
}

export function stopTask(jobId: string) {
  const run = running.get(jobId)
  if (run) cancelRuns(run.sessionKey, ({ runId }) => runId === run.sessionId)
}
