import { isSameQuestion } from "../../chat-state/history/merge/same-message.ts"
import { isWordlessFailure } from "../../chat-state/history/turn-predicates.ts"
import { isUserBoundary } from "../../chat-state/history/turns.ts"
import { joinCutReplies } from "../../chat-state/message-text/cut-replies.ts"
import { isHiddenMessage } from "../../chat-state/message-text/visibility.ts"
import { isAssistant, parseInternalTaskCompletion } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, ChatState } from "../../chat-state/types.ts"

/** A question, and all that followed until the next one. */
export interface PageTurn {
  key: string
  question: ChatMessage
  replies: readonly ChatMessage[]
  /** What the agent had said before the first question of all. */
  leading: readonly ChatMessage[]
}

export interface SplitChat {
  /** Where each turn's question stands among the messages. */
  starts: readonly number[]
  turns: readonly PageTurn[]
  /** Those before the first question. */
  leading: readonly ChatMessage[]
}

export type SplitSource = Pick<ChatState, "currentSessionKey" | "messages" | "hasMoreHistory">

const isTriggerMessage = (message: ChatMessage): boolean =>
  isUserBoundary(message) && !isHiddenMessage(message) && !parseInternalTaskCompletion(message)

/** With the next question each reply gets a note of what the user has read, which is what the page shows already. */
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
  one.question === other.question &&
  isSameList(one.replies, other.replies) &&
  isSameList(one.leading, other.leading)

const triggers = new WeakMap<ChatMessage, boolean>()

function isTrigger(message: ChatMessage): boolean {
  const known = triggers.get(message) ?? isTriggerMessage(message)
  triggers.set(message, known)
  return known
}

/** From a question up to the next one. */
interface Span {
  start: number
  end: number
}

/** Whether nothing but a failure stands between a question and the same one: it was sent again. */
function isRepeated(messages: readonly ChatMessage[], { start, end }: Span): boolean {
  const next = messages[end]
  const replies = next && isWordlessFailure(messages[end - 1]!) ? messages.slice(start + 1, end) : []
  return replies.length > 0 && replies.every(isWordlessFailure) && isSameQuestion(messages[start]!, next!)
}

/** A turn that is as it was stays the same object, so that nothing of it is worked out again. */
export function splitTurns(
  { currentSessionKey, messages, hasMoreHistory }: SplitSource,
  before: readonly PageTurn[] = [],
): SplitChat {
  const questions = messages.flatMap((message, index) => (isTrigger(message) ? [index] : []))
  // The end of a turn whose question isn't loaded yet comes with it, or what is being read would change then.
  const isCut = hasMoreHistory && questions.length > 0
  const leading = isCut ? [] : joinCutReplies(messages.slice(0, questions[0] ?? messages.length))
  const known = new Map(before.map(turn => [turn.question, turn]))
  const spans = questions
    .map((start, index) => ({ start, end: questions[index + 1] ?? messages.length }))
    .filter(span => !isRepeated(messages, span))
  const turns = spans.map(({ start, end }, number): PageTurn => {
    const question = messages[start]!
    const turn = {
      key: question.id
        ? `msg-${question.id}`
        : (question._renderKey ?? `${currentSessionKey}:trigger-${start}`),
      question,
      replies: joinCutReplies(messages.slice(start + 1, end)),
      leading: number === 0 ? leading.filter(isAssistant) : [],
    }
    const same = known.get(question)
    return same && isSameTurn(same, turn) ? same : turn
  })
  return { starts: spans.map(({ start }) => start), turns, leading }
}
