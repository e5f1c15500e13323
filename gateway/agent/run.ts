import { randomUUID } from "node:crypto"
import { refreshConfig } from "../config/config.ts"
import { log } from "../config/log.ts"
import { isFarAway } from "../config/require-answer.ts"
import type { RunEnd, RunEvent, RunInfo, RunOrigin } from "../protocol/run-events.ts"
import { ensureEntry } from "../sessions/index-file.ts"
import { findSilent } from "../sessions/silent-folders.ts"
import { holdRecords, isSoonRead } from "../sessions/transcript.ts"
import { openSessionFolder, sessionFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, addRun, runAtWork, runsOf, stopRun } from "./active-run.ts"
import { admit, newAdmission } from "./admissions.ts"
import { emit } from "./emit.ts"
import { openCalls } from "./open-calls.ts"
import { keepPrompt, type Prompt, writePrompt } from "./prompt.ts"
import { takeTurn } from "./queue.ts"
import { endAfter, finish } from "./run-end.ts"
import { runTool } from "./tool-step.ts"
import { runTurn } from "./turn.ts"

export type RunRequest = Prompt & {
  sessionKey: string
  /** Also the id of the user's message: `_meta.messageId` of an ACP prompt, `idempotencyKey` of a `chat.send`. */
  runId: string
  origin: RunOrigin
  isGuest?: boolean
  /** A fresh one for each attempt when absent. */
  idempotencyKey?: string
  resumedFromRunId?: string
  wasDue?: boolean
  /** Whether the answer of the prompt can still tell why a run failed. Else the end event does. */
  promptIsOpen?: () => boolean
  /** Called before anybody hears of the end: what it writes is there when they ask for it. */
  onEnd?: (end: RunEnd, run: ActiveRun) => void
}

/**
 * Begins a run, or gives it its place behind others. Throws for a session key that is none; everything later is told
 * by its end: `done` resolves after its last event, with the transcript on disk, and never rejects.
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
    stop: new AbortController(),
    lastEventAt: Date.now(),
    unfinished: [],
    done: Promise.resolve({ outcome: "aborted" }),
  }
  addRun(run)
  admit(run, "accepted")
  run.done = runAtWork.run(run, follow, run, request)
  return run
}

async function follow(run: ActiveRun, request: RunRequest): Promise<RunEnd> {
  let endTurn = () => {}
  let letGo = () => {}
  let end: RunEnd
  try {
    // What was sent along is compared with the files there. Only for a network drive does the prompt wait for its place.
    if (request.prompt?.some(({ uri }) => uri)) {
      const folder = sessionFolder(run.sessionKey)
      if (isFarAway(folder)) await findSilent([folder])
    }
    // On disk before anything else, so that no crash loses it. To have its place it may have to wait for others, or
    // until a long transcript is read.
    const atOnce = runsOf(run.sessionKey).length === 1 && isSoonRead(run.sessionKey)
    let answered = false
    if (atOnce) answered = writePrompt(run, request)
    else keepPrompt(run, request)
    endTurn = await takeTurn(run, run.stop.signal, () => admit(run, "queued", "queued_behind_active_work"))
    letGo = await holdRecords(run.sessionKey)
    if (!atOnce) answered = writePrompt(run, request)
    refreshConfig()
    run.cwd = await openSessionFolder(run.sessionKey)
    run.startedAt = Date.now()
    admit(run, "running")
    tellStart(run)
    if (!answered) await runOpenCalls(run)
    end = answered ? { outcome: "completed" } : await runTurn(run)
  } catch (error) {
    end = endAfter(run, error)
  }
  try {
    request.onEnd?.(end, run)
  } catch (error) {
    log.error(`What follows run ${run.runId} failed: ${(error as Error).stack}`)
  }
  try {
    finish(run, end)
  } finally {
    letGo()
    endTurn()
  }
  return end
}

/** What the last reply wanted to do when the program ended, as far as it had not begun. */
async function runOpenCalls(run: ActiveRun) {
  for (const { call, hasBegun } of openCalls(run.sessionKey)) {
    if (!hasBegun) await runTool(run, call)
    run.stop.signal.throwIfAborted()
  }
}

/** Also for an application that came back, or that takes a long silence for a stalled run. */
export function tellStart(run: ActiveRun) {
  const { startedAt = Date.now(), resumedFromRunId } = run
  emit(run, { type: "started", startedAt, ...(resumedFromRunId && { resumedFromRunId }) })
}

/** The user stops those of a session's runs that are meant, waiting ones too. Answers how many there were. */
export function cancelRuns(sessionKey: string, isMeant: (run: RunInfo) => boolean): number {
  const runs = runsOf(sessionKey).filter(isMeant)
  for (const run of runs) stopRun(run, "user")
  return runs.length
}

/** What the going run of a session has told and not yet written, for a listener that comes late. */
export function eventsSoFar(sessionKey: string): [RunEvent, RunInfo][] {
  return runsOf(sessionKey).flatMap(run => run.unfinished.map((event): [RunEvent, RunInfo] => [event, run]))
}
