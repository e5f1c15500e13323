import type { HostEvent } from "./event-queue.ts"
import type { SentPrompt } from "./kept-prompts.ts"
import type { AcpSessionState } from "./types.ts"

/** What the page remembers of its sessions beside what it shows. */

/** One sending of a prompt. Repeating it keeps the message's id and takes a new attempt id. */
export interface PromptAttempt {
  sessionKey: string
  generation: number
  messageId: string
  promptAttemptId: string | undefined
}

/** A session with work in flight that isn't shown, or is being loaded again. Its events keep it current. */
export type BackgroundSession = Pick<
  AcpSessionState,
  | "generation"
  | "sending"
  | "recovering"
  | "recovery"
  | "pendingImageGenerationTaskIds"
  | "timeline"
  | "turnTimingsByUserMessageId"
  | "promptDeliveries"
>

/** By session key. */
export const backgroundSessions = new Map<string, BackgroundSession>()
/** The latest sending of each session, by session key. */
export const currentAttempts = new Map<string, PromptAttempt>()
/** The sendings whose answer hasn't come, by session key. */
export const openSends = new Map<string, PromptAttempt>()
/** By session key. A session that is loaded anew in the meantime doesn't send it by itself. */
export const queuedPrompts = new Map<string, { prompt: SentPrompt; generation: number }>()

/** The session goes on under another number, and what waits in it is still to be sent. */
export function moveQueuedPrompt(sessionKey: string, generation: number | undefined): void {
  const queued = queuedPrompts.get(sessionKey)
  if (queued && generation !== undefined) queuedPrompts.set(sessionKey, { ...queued, generation })
}

export const visit = {
  /** Counts the sessions that were shown: an answer to an older visit changes nothing. */
  number: 0,
  /** What came for the session while it was being loaded. */
  heldEvents: [] as HostEvent[],
}
