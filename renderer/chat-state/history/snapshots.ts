import type { ChatMessage } from "../types.ts"

export interface SessionSnapshot {
  messages: ChatMessage[]
  thinkingLevel: string | null
}

/** The last known messages of each session, by session key, for when it is opened again. */
export const snapshots = new Map<string, SessionSnapshot>()

/** Copies the messages, so that changes to the shown ones don't reach a snapshot. */
export const copyMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.map(message => ({
    ...message,
    ...(message._attachedFiles && { _attachedFiles: message._attachedFiles.map(file => ({ ...file })) }),
  }))
