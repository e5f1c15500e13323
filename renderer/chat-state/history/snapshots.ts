import type { ChatMessage } from "../types.ts"

export interface SessionSnapshot {
  messages: ChatMessage[]
  thinkingLevel: string | null
}

/** The last known messages of each session, by session key, for when it is opened again. */
export const snapshots = new Map<string, SessionSnapshot>()

/** Copies the messages, since previews that are loaded later are written into the shown ones. */
export const copyMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.map(message => ({
    ...message,
    ...(message._attachedFiles && { _attachedFiles: message._attachedFiles.map(file => ({ ...file })) }),
  }))
