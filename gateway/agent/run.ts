import { randomUUID } from "node:crypto"
import { refreshConfig } from "../config/config.ts"
import type { PromptBlock } from "../protocol/messages.ts"
import type { RunEnd, RunEvent, RunInfo, RunOrigin } from "../protocol/run-events.ts"
import { ensureEntry } from "../sessions/index-file.ts"
import { readMessages } from "../sessions/transcript.ts"
import { sessionFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, addRun, runsOf, type StopCause } from "./active-run.ts"
import { admit, newAdmission } from "./admissions.ts"
import { emit } from "./emit.ts"
import { failureText } from "./failures.ts"
import { takeTurn } from "./queue.ts"
import { endAfter, finish } from "./run-end.ts"
import { runTurn } from "./turn.ts"

export type RunRequest = {
  sessionKey: string
  /** Also the id of the user's message: `_meta.messageId` of an ACP prompt, `idempotencyKey` of a `chat.send`. */
  runId: string
  origin: RunOrigin
  /** As it is stored in the transcript; nothing for a run that goes on with an earlier one. */
  text?: string
  /** The original blocks, kept beside the message; image data is left out, their `uri` names the file. */
  prompt?: PromptBlock[]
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
  try {
    ensureEntry(sessionKey)
  } catch (error) {
    throw new Error(failureText(error))
  }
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
  return Object.assign(run, { done: follow(run, request) })
}

async function follow(run: ActiveRun, request: RunRequest): Promise<RunEnd> {
  let endTurn = () => {}
  let end: RunEnd
  try {
    // Written at once, so that no crash loses it; not into the middle of another run's steps, though.
    const alone = runsOf(run.sessionKey).length === 1
    let answered = alone && writePrompt(run, request)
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

/**
 * A prompt that is sent again is in the transcript already: the run goes on from there. Answers whether its
 * reply is there too.
 */
function writePrompt(run: ActiveRun, { text, prompt }: RunRequest): boolean {
  if (text === undefined) return false
  const messages = readMessages(run.sessionKey)
  if (messages.findLast(message => message.role === "user")?.id === run.runId) {
    const last = messages.at(-1)!
    return last.role === "assistant" && last.stopReason === "stop"
  }
  const message = {
    role: "user" as const,
    id: run.runId,
    timestamp: Date.now(),
    content: [{ type: "text" as const, text }],
  }
  emit(run, { type: "message", message, ...(prompt && { prompt }) })
  return false
}

/** Ends one run of the session, or all, waiting ones too. Answers how many there were. */
export function cancelRuns(sessionKey: string, runId?: string, cause: StopCause = "user"): number {
  const runs = runsOf(sessionKey).filter(run => runId === undefined || run.runId === runId)
  for (const run of runs) run.stop.abort(cause)
  return runs.length
}

/** What the going run of a session has told and not yet written, for a listener that comes late. */
export function eventsSoFar(sessionKey: string): [RunEvent, RunInfo][] {
  return runsOf(sessionKey).flatMap(run => run.unfinished.map((event): [RunEvent, RunInfo] => [event, run]))
}

export { activeRuns } from "./active-run.ts"
export { onRunEvent } from "./emit.ts"
export { answerQuestion } from "./permissions.ts"
