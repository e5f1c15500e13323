import { randomUUID } from "node:crypto"
import { errorTextForApplication } from "../../agent/error-text-for-application.ts"
import { acceptRun, cancelRuns } from "../../agent/run.ts"
import { refreshConfig } from "../../config/config.ts"
import { findAgent } from "../../config/find-agent.ts"
import { clockTime } from "./clock.ts"
import { type Job, scheduleOf, sessionKeyOf } from "./job.ts"
import { changeState, findJob } from "./jobs-file.ts"
import { notifyFailure } from "./notify-failure.ts"
import { failureKey, sendReport } from "./report.ts"
import { findRunLine, logRun, type RunLine, type RunResult, type TaskRun } from "./run-log.ts"
import { interruptedMessage, resultOf } from "./run-result.ts"
import { lastTime } from "./schedule.ts"
import { prepareTaskChat } from "./task-chat.ts"

/** Milliseconds. A task that starts earlier isn't told when it was due. */
const lateAfterMs = 60 * 60_000

/** Active runs by task id. */
const running = new Map<string, TaskRun>()

export const isTaskRunning = (jobId: string) => running.has(jobId)

/** Starts a run and returns its id. Throws, without having started anything, if the start can't be stored. */
export function startTask(job: Job, { wasDue = false } = {}): string {
  const run = {
    jobId: job.id,
    runId: randomUUID(),
    sessionKey: sessionKeyOf(job),
    runAtMs: clockTime(),
  }
  changeState(job.id, () => ({
    nextRunAtMs: undefined,
    runningAtMs: run.runAtMs,
    runningId: run.runId,
  }))
  running.set(job.id, run)
  try {
    requireAgent(job.agentId)
    if (!job.payload.message.trim()) throw new Error("The task does not say what to do")
    prepareTaskChat(job)
    acceptRun({
      sessionKey: run.sessionKey,
      runId: run.runId,
      origin: "task",
      wasDue,
      text: wasDue ? messageForRun(run.runAtMs, job) : job.payload.message,
      // All runs share a chat, but each begins with an empty context.
      clearsContext: true,
      onEnd: (end, { abortController }) => recordEnd(run, resultOf(run, end, abortController.signal.reason)),
    })
  } catch (error) {
    const message = errorTextForApplication(error)
    recordEnd(run, { status: "error", error: message })
    notifyFailure(run.sessionKey, message, run.runId)
  }
  return run.runId
}

/**
 * Returns the task's message, with the due time if the run is late: on Monday, "this week" is no longer the week of the
 * Friday evening on which the task was due.
 */
function messageForRun(now: number, job: Job): string {
  const { message } = job.payload
  const due = lastTime(scheduleOf(job), now)
  if (now - due < lateAfterMs) return message
  const time = new Date(due).toLocaleString("en", { dateStyle: "full", timeStyle: "short" })
  return `${message}\n\n(This was due on ${time}, when the computer was off or busy.)`
}

/**
 * Throws if the task's agent was deleted. To be called before anything is written, since a new folder would restore it.
 */
function requireAgent(id = "main") {
  refreshConfig()
  if (id !== "main" && !findAgent(id))
    throw new Error(`The agent "${id}" no longer exists. Choose another one for this task.`)
}

/**
 * Records how a run ended, and sends its report if there is one. The records are on disk when this returns, since the
 * application reads them immediately.
 */
function recordEnd({ runId, ...run }: TaskRun, result: RunResult) {
  running.delete(run.jobId)
  const line: RunLine = { ...run, sessionId: runId, action: "finished", ts: clockTime(), ...result }
  logRun(line)
  applyResult(line)
}

function applyResult(line: RunLine) {
  const job = findJob(line.jobId)
  if (!job) return
  const toldFailure = failureKey(job, line)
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
  if (isAnnounced) sendReport(job, line)
}

/** Records the end of a run that was interrupted when the gateway ended. Its task is still stored as running. */
export function recordInterrupted(job: Job) {
  const { runningAtMs = clockTime(), runningId = randomUUID() } = job.state
  const run = { jobId: job.id, runId: runningId, sessionKey: sessionKeyOf(job), runAtMs: runningAtMs }
  // The run may have ended right before the gateway.
  const line = findRunLine(job.id, runningId)
  if (line) applyResult(line)
  else recordEnd(run, { status: "error", error: interruptedMessage })
}

/** Aborts the task's run if there is one. */
export function stopTask(jobId: string) {
  const run = running.get(jobId)
  if (run) cancelRuns(run.sessionKey, ({ runId }) => runId === run.runId)
}
