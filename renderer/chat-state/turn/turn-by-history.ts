import { isOutdatedCreditError } from "../credit-errors.ts"
import {
  failureOf,
  hasAssistantProgress,
  hasPendingToolStep,
  isPlainReply,
  isTransientRunError,
} from "../history/turn-predicates.ts"
import { isUserBoundary } from "../history/turns.ts"
import { isUnfinished } from "../runs/admissions.ts"
import type { ChatMessage, ChatState } from "../types.ts"
import { endTurn, type SessionTurn } from "./transitions.ts"
import { messagesOfRun } from "./turn-messages.ts"

/** Returns the changes to the current turn according to a loaded history, since events may have been missed. */
export function turnByHistory(chat: ChatState, loaded: readonly ChatMessage[]): Partial<SessionTurn> {
  const { sending, activeRunId, admissions, currentSessionKey: sessionKey } = chat
  const replies = sending && activeRunId ? messagesOfRun(loaded, activeRunId) : lastTurn(loaded)
  const last = replies.findLast(({ role }) => role === "assistant")
  const failure = failureOf(last)
  if (failure !== null && !(sending && isTransientRunError(failure))) {
    const runError = isOutdatedCreditError(last, failure, sessionKey) ? null : failure
    return { ...(sending && endTurn(chat, { sessionKey, admissions })), runError }
  }
  if (!sending) return { runError: null }

  const { streamingMessage } = chat
  const isWritten = loaded.some(({ id }) => id && id === streamingMessage?.id)
  const turn = { ...chat, ...(isWritten && { streamingMessage: null, streamingText: "" }) }
  const hasReply = replies.some(isPlainReply)
  const isWaitedFor = Object.values(admissions).some(one => one.runId === activeRunId && isUnfinished(one))
  const isWriting =
    turn.streamingMessage !== null || turn.streamingTools.some(({ status }) => status === "running")
  const isAtRest = replies.length > 0 && !hasPendingToolStep(replies) && !isWriting
  if (!isWaitedFor && (hasReply || isAtRest))
    return { ...endTurn(turn, { sessionKey, admissions }), runError: null }
  return {
    ...(isWritten && { streamingMessage: null, streamingText: "" }),
    ...(hasReply && { pendingFinal: true }),
    ...(hasAssistantProgress(replies) && { error: null, runError: null }),
  }
}

const lastTurn = (messages: readonly ChatMessage[]) =>
  messages.slice(messages.findLastIndex(isUserBoundary) + 1)
