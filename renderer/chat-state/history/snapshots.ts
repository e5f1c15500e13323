import type { ChatMessage } from "../types.ts"

export interface SessionSnapshot {
  messages: ChatMessage[]
  thinkingLevel: string | null
}

/** Sessions that were left, as they were then. */
export const snapshots = new Map<string, SessionSnapshot>()

/** What is changed in the shown messages later on must not reach a snapshot. */
export const copyMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.map(message => ({
    ...message,
    ...(message._attachedFiles && { _attachedFiles: message._attachedFiles.map(file => ({ ...file })) }),
  }))
