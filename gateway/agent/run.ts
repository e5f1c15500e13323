import { randomUUID } from "node:crypto"
import { refreshConfig } from "../config/config.ts"
import type { RunEnd, RunEvent, RunInfo, RunOrigin } from "../protocol/run-events.ts"
import { ensureEntry } from "../sessions/index-file.ts"
import { sessionFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, addRun, runAtWork, runsOf, stopRun } from "./active-run.ts"
import { admit, newAdmission } from "./admissions.ts"
import { emit } from "./emit.ts"
import { keepPrompt, type Prompt, writePrompt } from "./prompt.ts"
import { takeTurn } from "./queue.ts"
import { endAfter, finish } from "./run-end.ts"
import { runTurn } from "./turn.ts"

export type RunRequest = Prompt & {
  sessionKey: string
  /** Also the id of the user's message: `_meta.messageId` of an ACP prompt, `idempotencyKey` of a `chat.send`. */
  runId: string
  origin: RunOrigin
  /** A fresh one for each attempt when absent. */
  idempotencyKey?: string
  resumedFromRunId?: string
  /** Whether the answer of the prompt can still tell why a run failed. Else the end event does. */
  promptIsOpen?: () => boolean
}

/** Resolves when the turn is over, after its last event and with the transcript on disk. Never rejects. */
export const startPrompt = (request: RunRequest): Promise<RunEnd> => acceptRun(request).done

/** Throws for a session key that is none; everything later is told by the run's end. */
export function acceptRun(request: RunRequest): ActiveRun & { done: Promise<RunEnd> } {
  const { sessionKey, runId, origin, resumedFromRunId } = request
  ensureEntry(sessionKey)
  const run: ActiveRun = {
    runId,
    sessionKey,
    origin,
    resumedFromRunId,
    promptIsOpen: request.promptIsOpen ?? (() => false),
    admission: newAdmission(request.idempotencyKey ?? randomUUID(), runId, sessionKey),
    cwd: "",
    stop: new AbortController(),
    lastEventAt: Date.now(),
    unfinished: [],
    done: Promise.resolve(),
  }
  addRun(run)
  admit(run, "accepted")
  return Object.assign(run, { done: runAtWork.run(run, follow, run, request) })
}

async function follow(run: ActiveRun, request: RunRequest): Promise<RunEnd> {
  let endTurn = () => {}
  let end: RunEnd
  try {
    // On disk before anything else, so that no crash loses it.
    const alone = runsOf(run.sessionKey).length === 1
    let answered = false
    if (alone) answered = writePrompt(run, request)
    else keepPrompt(run, request)
    endTurn = await takeTurn(run.sessionKey, run.stop.signal, () =>
      admit(run, "queued", "queued_behind_active_work"),
    )
    if (!alone) answered = writePrompt(run, request)
    refreshConfig()
    run.cwd = sessionFolder(run.sessionKey)
    run.startedAt = Date.now()
    admit(run, "running")
    tellStart(run)
    end = answered ? { outcome: "completed" } : await runTurn(run)
  } catch (error) {
    end = endAfter(run, error)
  }
  try {
    finish(run, end)
  } finally {
    endTurn()
  }
  return end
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
