import { AsyncLocalStorage } from "node:async_hooks"
import type { Model } from "../models/model.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import type { Question, RunEnd, RunEvent, RunInfo } from "../protocol/run-events.ts"
import type { Admission } from "./runs-table.ts"

/** A run from its acceptance to its end. */
export type ActiveRun = RunInfo & {
  admission: Admission
  cwd: string
  stop: AbortController
  startedAt?: number
  /** Its time came by itself: nobody is there to try again when it fails. */
  wasDue?: boolean
  /** The run that this one goes on with. */
  resumedFromRunId?: string
  /** What it is busy with, beside telling. */
  waitsFor?: "model" | "tool" | "user"
  /** The one that has answered last. */
  model?: Model
  /** The message that a model is writing. */
  draft?: AssistantMessage
  question?: Question
  lastEventAt: number
  /** Events of what is not in the transcript yet. */
  unfinished: RunEvent[]
  /** Tells the application again that the run is going. */
  reminder?: NodeJS.Timeout
  done: Promise<RunEnd>
}

/** Why a run was stopped from outside: the reason of its `stop` signal. An error makes it a failed one. */
type StopCause = "user" | "chat deleted" | "gateway stops" | Error

export const stopRun = (run: ActiveRun, cause: StopCause) => run.stop.abort(cause)

/** The run that the code at work belongs to, if any. */
export const runAtWork = new AsyncLocalStorage<ActiveRun>()

const runs = new Set<ActiveRun>()

export const activeRuns = () => [...runs]
export const runsOf = (sessionKey: string) => activeRuns().filter(run => run.sessionKey === sessionKey)

/** The run of a prompt, or the one that goes on with it. */
export const runOfPrompt = (sessionKey: string, promptId: string) =>
  runsOf(sessionKey).find(run => [run.runId, run.resumedFromRunId].includes(promptId))

export const addRun = (run: ActiveRun) => void runs.add(run)
export const removeRun = (run: ActiveRun) => void runs.delete(run)
