import { randomUUID } from "node:crypto"
import { refreshConfig } from "../config/config.ts"
import { isOnNetworkDrive } from "../core/files/network-drives.ts"
import { log } from "../core/log.ts"
import type { RunEnd, RunEvent, RunInfo, RunOrigin } from "../protocol/run-events.ts"
import { ensureEntry } from "../sessions/index-file.ts"
import { holdRecords, isQuicklyRead } from "../sessions/transcript.ts"
import { checkResponsiveness } from "../sessions/unresponsive-folders.ts"
import { openSessionFolder, sessionFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, addRun, currentRun, runsOf, stopRun } from "./active-run.ts"
import { newAdmission, setAdmissionState } from "./admissions.ts"
import { runTurn } from "./agent-loop.ts"
import { emit } from "./emit.ts"
import { interruptedCalls } from "./interrupted-tool-calls.ts"
import { endAfterError, finish } from "./run-end.ts"
import { acquireSlot } from "./run-queue.ts"
import { runTool } from "./tool-step.ts"
import { type Prompt, queuePrompt, writePrompt } from "./write-prompt.ts"

export type RunRequest = Prompt & {
  sessionKey: string
  /** Also the id of the user's message: `_meta.messageId` of an ACP prompt, `idempotencyKey` of a `chat.send`. */
  runId: string
  origin: RunOrigin
  isGuest?: boolean
  /** Random if absent. */
  idempotencyKey?: string
  resumedFromRunId?: string
  wasDue?: boolean
  /** Whether the response to the prompt can still report why the run failed. Otherwise the `ended` event does. */
  promptIsOpen?: () => boolean
  /** Called before the `ended` event, so that listeners find what it writes. */
  onEnd?: (end: RunEnd, run: ActiveRun) => void
}

/**
 * Starts or queues a run. Throws if the session key is invalid; any later error is reported by the run's end. `done`
 * never rejects, and resolves after the last event, with the transcript on disk.
 */
export function acceptRun(request: RunRequest): ActiveRun {
  const { sessionKey, runId, origin, isGuest, resumedFromRunId, wasDue } = request
  ensureEntry(sessionKey)
  const run: ActiveRun = {
    runId,
    sessionKey,
    origin,
    isGuest,
    resumedFromRunId,
    wasDue,
    promptIsOpen: request.promptIsOpen ?? (() => false),
    admission: newAdmission(request.idempotencyKey ?? randomUUID(), runId, sessionKey),
    cwd: "",
    abortController: new AbortController(),
    lastEventAt: Date.now(),
    eventsToReplay: [],
    done: Promise.resolve({ outcome: "aborted" }),
  }
  addRun(run)
  setAdmissionState(run, "accepted")
  run.done = currentRun.run(run, executeRun, run, request)
  return run
}

async function executeRun(run: ActiveRun, request: RunRequest): Promise<RunEnd> {
  let releaseSlot = () => {}
  let releaseRecords = () => {}
  let end: RunEnd
  try {
    // Attachments are compared with the files of the session's folder. A network drive may hang, so that is checked
    // first. No other prompt waits here before it is on disk.
    if (request.prompt?.some(({ uri }) => uri)) {
      const folder = sessionFolder(run.sessionKey)
      if (isOnNetworkDrive(folder)) await checkResponsiveness([folder])
    }
    // The prompt is written first, so that no crash loses it. It is stored as queued if other runs come before it, or
    // if a long transcript has yet to be read.
    const startsImmediately = runsOf(run.sessionKey).length === 1 && isQuicklyRead(run.sessionKey)
    let isTurnOver = false
    if (startsImmediately) isTurnOver = writePrompt(run, request)
    else queuePrompt(run, request)
    releaseSlot = await acquireSlot(run, run.abortController.signal, () =>
      setAdmissionState(run, "queued", "queued_behind_active_work"),
    )
    releaseRecords = await holdRecords(run.sessionKey)
    if (!startsImmediately) isTurnOver = writePrompt(run, request)
    refreshConfig()
    run.cwd = await openSessionFolder(run.sessionKey)
    run.startedAt = Date.now()
    setAdmissionState(run, "running")
    emitStarted(run)
    if (!isTurnOver) await runUnstartedCalls(run)
    end = isTurnOver ? { outcome: "completed" } : await runTurn(run)
  } catch (error) {
    end = endAfterError(run, error)
  }
  try {
    request.onEnd?.(end, run)
  } catch (error) {
    log.error(`The callback at the end of run ${run.runId} failed: ${(error as Error).stack}`)
  }
  try {
    finish(run, end)
  } finally {
    releaseRecords()
    releaseSlot()
  }
  return end
}

/** Runs the tool calls of the last reply that the gateway's end prevented from starting. */
async function runUnstartedCalls(run: ActiveRun) {
  for (const { call, hasStarted } of interruptedCalls(run.sessionKey)) {
    if (!hasStarted) await runTool(run, call)
    run.abortController.signal.throwIfAborted()
  }
}

/** Emits `started`, and again for an application that has reconnected or that takes a long silence for a stall. */
export function emitStarted(run: ActiveRun) {
  const { startedAt = Date.now(), resumedFromRunId } = run
  emit(run, { type: "started", startedAt, ...(resumedFromRunId && { resumedFromRunId }) })
}

/** Cancels the matching runs of a session for the user, queued ones included. Returns their number. */
export function cancelRuns(sessionKey: string, matches: (run: RunInfo) => boolean): number {
  const runs = runsOf(sessionKey).filter(matches)
  for (const run of runs) stopRun(run, "user")
  return runs.length
}

/** Returns the events of active runs that aren't in the transcript yet, for a listener that joins late. */
export function eventsToReplay(sessionKey: string): [RunEvent, RunInfo][] {
  return runsOf(sessionKey).flatMap(run =>
    run.eventsToReplay.map((event): [RunEvent, RunInfo] => [event, run]),
  )
}
