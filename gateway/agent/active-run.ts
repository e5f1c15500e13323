import { AsyncLocalStorage } from "node:async_hooks"
import type { Model } from "../models/model.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import type { Question, RunEnd, RunEvent, RunInfo } from "../protocol/run-events.ts"
import type { Admission } from "./runs-table.ts"

/** An accepted run that has not ended yet. */
export type ActiveRun = RunInfo & {
  admission: Admission
  cwd: string
  abortController: AbortController
  startedAt?: number
  /** Started on schedule: nobody is there to retry it if it fails. */
  wasDue?: boolean
  resumedFromRunId?: string
  /** Set while the run waits, so that the stall check doesn't end it. */
  waitsFor?: "model" | "tool" | "user"
  /** The model that replied last. */
  model?: Model
  /** The message that is being streamed. */
  draft?: AssistantMessage
  question?: Question
  lastEventAt: number
  /** Events that the transcript doesn't cover yet, replayed to listeners that join late. */
  eventsToReplay: RunEvent[]
  /** Set once `repeatStartedEvent` repeats that event. */
  startedEventTimer?: NodeJS.Timeout
  done: Promise<RunEnd>
}

/** Whether a run is silent because it waits for a model, a tool, the user or another run, which is no stall. */
export const isWaiting = (run: ActiveRun) => !run.startedAt || run.waitsFor !== undefined

/** The abort reason of a run's `abortController` signal. An `Error` makes the run fail. */
type StopCause = "user" | "chat deleted" | "gateway stops" | Error

export const stopRun = (run: ActiveRun, cause: StopCause) => run.abortController.abort(cause)

/** The run in whose async context the current code executes. */
export const currentRun = new AsyncLocalStorage<ActiveRun>()

const runs = new Set<ActiveRun>()

export const activeRuns = () => [...runs]
export const runsOf = (sessionKey: string) => activeRuns().filter(run => run.sessionKey === sessionKey)

/** Finds the run of a prompt, or the one that resumed it. */
export const runOfPrompt = (sessionKey: string, promptId: string) =>
  runsOf(sessionKey).find(run => [run.runId, run.resumedFromRunId].includes(promptId))

export const addRun = (run: ActiveRun) => void runs.add(run)
export const removeRun = (run: ActiveRun) => void runs.delete(run)
