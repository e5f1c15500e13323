import { freezeDisplayText } from "../history/turns.ts"
import { extractMessageText } from "../message-text/display-text.ts"
import { type Admissions, activeAdmission } from "../runs/admissions.ts"
import type { ChatMessage, TurnFields } from "../types.ts"
import { idleRunState } from "./turn-fields.ts"
import { promptOfRun, withTurnMessage } from "./turn-messages.ts"

/** The turn of a session, open or not, with the session's messages. */
export interface SessionTurn extends TurnFields {
  messages: ChatMessage[]
}

/** Starts the turn of a run. What an earlier run has written so far stays. */
export function beginTurn(turn: SessionTurn, runId: string, startedAt = Date.now()): Partial<SessionTurn> {
  if (turn.activeRunId === runId) return turn.sending ? {} : { sending: true }
  const messages = withStreamedReply(turn)
  const prompt = promptOfRun(messages, runId)
  return {
    ...idleRunState,
    sending: true,
    activeRunId: runId,
    lastUserMessageAt: startedAt,
    messages: prompt?._turnKey
      ? freezeDisplayText(messages, prompt._turnKey, undefined, extractMessageText)
      : messages,
  }
}

/** Ends the turn. The next queued message takes its place. */
export function endTurn(
  turn: SessionTurn,
  { sessionKey, admissions }: { sessionKey: string; admissions: Admissions },
): Partial<SessionTurn> {
  const ended = { ...turn, ...idleRunState, messages: withStreamedReply(turn) }
  const next = activeAdmission(admissions, sessionKey, turn.activeRunId)
  return { ...idleRunState, messages: ended.messages, ...(next && beginTurn(ended, next.runId)) }
}

/**
 * Returns the messages, including the streamed text if `next` is another message: when a model fails, its text stays,
 * and the next model continues in a message of its own.
 */
export function withReplacedStream(turn: SessionTurn, next: ChatMessage): ChatMessage[] {
  const { streamingMessage, messages } = turn
  const isNext = streamingMessage?.id && next.id && streamingMessage.id !== next.id
  return isNext ? withStreamedReply(turn) : messages
}

/** Adds the reply in progress to the messages, so that its text isn't lost. */
export function withStreamedReply({ messages, streamingMessage, activeRunId }: SessionTurn): ChatMessage[] {
  if (!streamingMessage || (streamingMessage.role ?? "assistant") !== "assistant") return messages
  const runId = streamingMessage._runId ?? activeRunId ?? ""
  const id = streamingMessage.id || `run-${runId}-turn-${messages.length}`
  if (messages.some(message => message.id === id)) return messages
  const _renderKey = `${streamingMessage._turnKey}:message:${id}:0`
  const message = { _renderKey, ...streamingMessage, role: "assistant", id, _isPartial: true }
  return withTurnMessage(messages, runId, message)
}
