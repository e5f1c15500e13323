import type { PromptBlock } from "../protocol/messages.ts"
import type { RunEnd, RunListener, RunOrigin } from "../protocol/run-events.ts"

export type RunRequest = {
  sessionKey: string
  /** Also the id of the user's message: `_meta.messageId` of an ACP prompt, `idempotencyKey` of a `chat.send`. */
  runId: string
  origin: RunOrigin
  /** As it is stored in the transcript. */
  text: string
  /** The original blocks, kept beside the message; image data is left out, their `uri` names the file. */
  prompt?: PromptBlock[]
}

/** Resolves when the turn is over, after its last event and with the transcript on disk. Never rejects. */
export function startPrompt(_request: RunRequest): Promise<RunEnd> {
  throw new Error("being written")
}

/** Ends one run of the session, or all, waiting ones too. Answers how many there were. */
export function cancelRuns(_sessionKey: string, _runId?: string): number {
  throw new Error("being written")
}

/** No `optionId` counts as rejected. A question that is no longer open is ignored. */
export function answerQuestion(_questionId: string, _optionId?: string): void {
  throw new Error("being written")
}

/** Hears every event of every run until the returned function is called. */
export function onRunEvent(_listener: RunListener): () => void {
  throw new Error("being written")
}

/** What a run that is still going has told of its unfinished message and tools, as events, for a late listener. */
export function eventsSoFar(_sessionKey: string): Parameters<RunListener>[] {
  throw new Error("being written")
}
