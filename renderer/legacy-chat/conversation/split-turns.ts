import { isSamePrompt } from "../../chat-state/history/merge/same-message.ts"
import { isFailureWithoutText } from "../../chat-state/history/turn-predicates.ts"
import { isUserBoundary } from "../../chat-state/history/turns.ts"
import { joinInterruptedReplies } from "../../chat-state/message-text/interrupted-replies.ts"
import { isHiddenMessage } from "../../chat-state/message-text/visibility.ts"
import { isAssistant, parseInternalTaskCompletion } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, ChatState } from "../../chat-state/types.ts"

/** A prompt of the user, and all messages up to the next one. */
export interface PageTurn {
  key: string
  prompt: ChatMessage
  replies: readonly ChatMessage[]
  /** The agent's messages before the very first prompt. Empty in later turns. */
  leading: readonly ChatMessage[]
}

export interface SplitChat {
  /** The index of each turn's prompt among the messages. */
  starts: readonly number[]
  turns: readonly PageTurn[]
  /** The messages before the first prompt. */
  leading: readonly ChatMessage[]
}

export type SplitSource = Pick<ChatState, "currentSessionKey" | "messages" | "hasMoreHistory">

const isTriggerMessage = (message: ChatMessage): boolean =>
  isUserBoundary(message) && !isHiddenMessage(message) && !parseInternalTaskCompletion(message)

/**
 * Whether two messages look the same. Ignores that replies get a `_displayTextSnapshot` with the next prompt: it is the
 * text that the page already shows.
 */
const isSameMessage = (one: ChatMessage, other: ChatMessage): boolean =>
  one === other ||
  (one._displayTextSnapshot === undefined &&
    other._displayTextSnapshot !== undefined &&
    one.content === other.content &&
    one._attachedFiles === other._attachedFiles &&
    one._renderKey === other._renderKey)

const isSameList = (one: readonly ChatMessage[], other: readonly ChatMessage[]) =>
  one.length === other.length && one.every((message, index) => isSameMessage(message, other[index]!))

const isSameTurn = (one: PageTurn, other: PageTurn) =>
  one.key === other.key &&
  one.prompt === other.prompt &&
  isSameList(one.replies, other.replies) &&
  isSameList(one.leading, other.leading)

const triggers = new WeakMap<ChatMessage, boolean>()

function isTrigger(message: ChatMessage): boolean {
  const known = triggers.get(message) ?? isTriggerMessage(message)
  triggers.set(message, known)
  return known
}

/** The index of a prompt, and that of the next one. */
interface Span {
  start: number
  end: number
}

/**
 * Whether a prompt was sent again after a failure: only failures without text are between it and the same prompt.
 */
function isRepeated(messages: readonly ChatMessage[], { start, end }: Span): boolean {
  const next = messages[end]
  const replies = next && isFailureWithoutText(messages[end - 1]!) ? messages.slice(start + 1, end) : []
  return replies.length > 0 && replies.every(isFailureWithoutText) && isSamePrompt(messages[start]!, next!)
}

/** Splits a chat into turns. An unchanged turn stays the same object, so that nothing of it is computed again. */
export function splitTurns(
  { currentSessionKey, messages, hasMoreHistory }: SplitSource,
  before: readonly PageTurn[] = [],
): SplitChat {
  const prompts = messages.flatMap((message, index) => (isTrigger(message) ? [index] : []))
  // If the prompt of the first replies isn't loaded yet, they appear together with it. Otherwise, they would change
  // while the user reads them.
  const isCut = hasMoreHistory && prompts.length > 0
  const leading = isCut ? [] : joinInterruptedReplies(messages.slice(0, prompts[0] ?? messages.length))
  const known = new Map(before.map(turn => [turn.prompt, turn]))
  const spans = prompts
    .map((start, index) => ({ start, end: prompts[index + 1] ?? messages.length }))
    .filter(span => !isRepeated(messages, span))
  const turns = spans.map(({ start, end }, number): PageTurn => {
    const prompt = messages[start]!
    const turn = {
      key: prompt.id ? `msg-${prompt.id}` : (prompt._renderKey ?? `${currentSessionKey}:trigger-${start}`),
      prompt,
      replies: joinInterruptedReplies(messages.slice(start + 1, end)),
      leading: number === 0 ? leading.filter(isAssistant) : [],
    }
    const same = known.get(prompt)
    return same && isSameTurn(same, turn) ? same : turn
  })
  return { starts: spans.map(({ start }) => start), turns, leading }
}
