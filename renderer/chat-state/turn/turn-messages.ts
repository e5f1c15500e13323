import { isUserBoundary } from "../history/turns.ts"
import type { ChatMessage, ChatState } from "../types.ts"

/** The runs that go on with one that was cut, by their own ids. */
export const resumedRuns = new Map<string, string>()

/** A run is called after the user's message that it answers, or goes on with the one that was. */
export function questionOf(messages: readonly ChatMessage[], runId: string): ChatMessage | undefined {
  const id = resumedRuns.get(runId) ?? runId
  return messages.find(message => message.id === id && isUserBoundary(message))
}

/** Without its question, which the history is still to bring, the run's messages are a turn of their own. */
export const turnKeyOf = (messages: readonly ChatMessage[], sessionKey: string, runId: string): string =>
  questionOf(messages, runId)?._turnKey ?? `${sessionKey}:run:${runId}`

/** What the agent has said in a run's turn so far. */
export function messagesOfRun(messages: readonly ChatMessage[], runId: string): ChatMessage[] {
  const question = questionOf(messages, runId)
  const first = question ? messages.indexOf(question) + 1 : messages.length
  return messages.slice(first, endOfTurn(messages, first))
}

/** From this index on the user's messages wait for the reply in progress. */
export function firstWaitingIndex({
  messages,
  activeRunId,
}: Pick<ChatState, "messages" | "activeRunId">): number {
  // One that is being stopped is still named: its last steps are not those of the message that waits.
  const question = activeRunId ? questionOf(messages, activeRunId) : undefined
  return question ? endOfTurn(messages, messages.indexOf(question) + 1) : messages.length
}

/** Where the next turn begins, looking from `first` on. */
export function endOfTurn(messages: readonly ChatMessage[], first: number): number {
  const next = messages.findIndex((message, index) => index >= first && isUserBoundary(message))
  return next < 0 ? messages.length : next
}

/** Puts a message at the end of its run's turn, above those of the user's that wait. One that is there is replaced. */
export function withTurnMessage(messages: ChatMessage[], runId: string, message: ChatMessage): ChatMessage[] {
  const known = messages.findIndex(({ id }) => id && id === message.id)
  if (known >= 0) {
    const { _isPartial, ...before } = messages[known]!
    const isFinal = before._displayTextSnapshot !== undefined
    return isFinal ? messages : messages.with(known, { ...before, ...message })
  }
  const question = questionOf(messages, runId)
  const end = question
    ? endOfTurn(messages, messages.indexOf(question) + 1)
    : messages.findLastIndex(one => !isUserBoundary(one)) + 1
  return messages.toSpliced(end, 0, message)
}
