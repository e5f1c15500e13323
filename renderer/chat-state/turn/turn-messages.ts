import { isUserBoundary } from "../history/turns.ts"
import type { ChatMessage, ChatState } from "../types.ts"

/** Maps the ids of runs that resume an interrupted run to the id of that run. */
export const resumedRuns = new Map<string, string>()

/**
 * Returns the prompt of a run: the message with the run's id or, if it resumes an interrupted run, with that one's.
 */
export function promptOfRun(messages: readonly ChatMessage[], runId: string): ChatMessage | undefined {
  const id = resumedRuns.get(runId) ?? runId
  return messages.find(message => message.id === id && isUserBoundary(message))
}

/**
 * Returns the key of a run's turn. Until the history has brought the prompt, the run's messages are a turn of their
 * own.
 */
export const turnKeyOf = (messages: readonly ChatMessage[], sessionKey: string, runId: string): string =>
  promptOfRun(messages, runId)?._turnKey ?? `${sessionKey}:run:${runId}`

/** Returns the messages of a run's turn so far, without the prompt. */
export function messagesOfRun(messages: readonly ChatMessage[], runId: string): ChatMessage[] {
  const prompt = promptOfRun(messages, runId)
  const first = prompt ? messages.indexOf(prompt) + 1 : messages.length
  return messages.slice(first, endOfTurn(messages, first))
}

/** Returns the index from which on the user's messages wait for the reply in progress. */
export function firstQueuedIndex({
  messages,
  activeRunId,
}: Pick<ChatState, "messages" | "activeRunId">): number {
  // `activeRunId` stays while a run is being stopped: its last steps don't belong to the next message.
  const prompt = activeRunId ? promptOfRun(messages, activeRunId) : undefined
  return prompt ? endOfTurn(messages, messages.indexOf(prompt) + 1) : messages.length
}

/** Returns the index of the first message of the next turn, searching from `first` on. */
export function endOfTurn(messages: readonly ChatMessage[], first: number): number {
  const next = messages.findIndex((message, index) => index >= first && isUserBoundary(message))
  return next < 0 ? messages.length : next
}

/**
 * Adds a message to the end of its run's turn, above queued ones. An existing message is updated, unless it is frozen.
 */
export function withTurnMessage(messages: ChatMessage[], runId: string, message: ChatMessage): ChatMessage[] {
  const known = messages.findIndex(({ id }) => id && id === message.id)
  if (known >= 0) {
    const { _isPartial, ...before } = messages[known]!
    const isFinal = before._displayTextSnapshot !== undefined
    return isFinal ? messages : messages.with(known, { ...before, ...message })
  }
  const prompt = promptOfRun(messages, runId)
  const end = prompt
    ? endOfTurn(messages, messages.indexOf(prompt) + 1)
    : messages.findLastIndex(one => !isUserBoundary(one)) + 1
  return messages.toSpliced(end, 0, message)
}
