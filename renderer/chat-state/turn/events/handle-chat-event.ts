/*
 * Takes chat events for the open session and applies them to its turn. `handleChatEvent` drops
 * what belongs elsewhere, is late or is a duplicate, and fills in a missing run or state.
 * `handleStep` then picks one path: failures come first, then complete messages, aborts, starts
 * and deltas. A transient failure may wait on a timer, which the next step that isn't a failure
 * cancels.
 */
import { isPlainObject } from "../../../../common/plain-object.ts"
import type { ChatEvent } from "../../../core/gateway-events/chat-event.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { ownsMessages, reloadHistory } from "../../history/load-history.ts"
import {
  errorMessageOf,
  isErrorStopMessage,
  isTransientRunError,
  stopReasonOf,
} from "../../history/turn-predicates.ts"
import { isToolResultRole } from "../../message-text/visibility.ts"
import { isSessionRemoved } from "../../sessions/session-tracking.ts"
import type { ChatMessage, ChatState } from "../../types.ts"
import { isRunOver } from "../ended-runs.ts"
import { noteProgress } from "../progress.ts"
import { beginTurn, endTurn, withReplacedStream } from "../transitions.ts"
import { turnKeyOf } from "../turn-messages.ts"
import { cancelDeferredFailure, deferFailure, failTurn } from "./fail-turn.ts"
import { handleFinalMessage } from "./final-message.ts"
import { isNewChatEvent } from "./seen-events.ts"
import { mergeToolRecords, toolRecordsFromMessage } from "./tool-records.ts"

/** Shows the progress of a reply in the open chat. Other chats load their history when they are opened. */
export function handleChatEvent(event: ChatEvent): void {
  const chat = getChat()
  const { currentSessionKey: sessionKey, activeRunId } = chat
  const isOfOther = event.sessionKey !== undefined && event.sessionKey !== sessionKey
  // An event without a session key counts as one of the open session.
  if (!ownsMessages() || isOfOther || isSessionRemoved(sessionKey)) return
  const message = isPlainObject(event.message) ? (event.message as unknown as ChatMessage) : undefined
  // A missing run id falls back to the active run, and a missing state is read from the message.
  const step = {
    event,
    runId: event.runId || activeRunId || "",
    state: event.state || stateOf(message),
    message,
  }
  // Ends are treated apart from other states: they are handled even if the run already counts as
  // over, while a late delta or start would bring the turn back.
  const isEnd = ["final", "error", "aborted"].includes(step.state)
  if (activeRunId && step.runId !== activeRunId && isEnd) {
    // Only the active run is shown directly. The history has the last message of any other run.
    reloadHistory()
  } else if ((isEnd || !isRunOver(chat, step.runId)) && isNewChatEvent(event)) {
    // The duplicate check comes last in the condition, so events refused before it never reach the
    // filter. Noting progress restarts the time without progress that the polling measures.
    noteProgress()
    handleStep(step)
  }
}

interface Step {
  event: ChatEvent
  runId: string
  state: string
  message?: ChatMessage
}

function handleStep({ event, runId, state, message }: Step): void {
  // A reply that failed can also arrive as a complete message.
  const isFailed = message !== undefined && isErrorStopMessage(message)
  if (state === "error" || isFailed) {
    // An empty text counts as missing, so the event's text is tried first, then the message's,
    // then the fixed one.
    const text =
      String(event.errorMessage ?? "") || (message && errorMessageOf(message)) || "An error occurred"
    const failure = { runId, text, isRunError: isFailed }
    // Waiting only makes sense while a reply is expected. In an idle chat, even a transient error
    // is shown at once.
    if (getChat().sending && isTransientRunError(text)) deferFailure(failure)
    else failTurn(failure)
    return
  }
  // Failures have returned above, so a failure that is still waiting isn't cancelled by another
  // one, only replaced or carried out.
  cancelDeferredFailure()
  if (state === "final") handleFinalMessage(runId, message)
  else if (state === "aborted")
    setChat(chat => endTurn(chat, { ...chat, sessionKey: chat.currentSessionKey }))
  else if (state === "started") setChat(chat => beginTurn(chat, runId))
  else if (message && (state === "delta" || getChat().sending)) {
    // An unknown state gets here only while a reply is awaited. In an idle chat, such a message is
    // ignored.
    if (state !== "delta") {
      console.warn(
        `[handleChatEvent] Unknown event state "${state}", treating message as streaming delta. Event keys:`,
        Object.keys(event),
      )
    }
    handleDelta(runId, message)
  }
}

/**
 * A stop reason of `error` gives `error`, and any other gives `final`. Without one, a message with
 * a role or content is a `delta`. No message gives an empty state, which changes nothing in the
 * chat.
 */
function stateOf(message: ChatMessage | undefined): string {
  const stopReason = message && stopReasonOf(message)
  if (stopReason) return stopReason === "error" ? "error" : "final"
  return message?.role || message?.content ? "delta" : ""
}

/** Shows the reply so far. Each delta contains the whole message up to then. */
function handleDelta(runId: string, message: ChatMessage): void {
  const records = toolRecordsFromMessage(message, "delta")
  setChat(before => {
    // `beginTurn` returns only changed fields. They are laid over the chat first, so that the
    // steps below work with the turn as it is after its start.
    const begun = beginTurn(before, runId)
    const chat = { ...before, ...begun }
    const { streamingTools, error, runError } = chat
    return {
      ...begun,
      ...(!isToolResultRole(message.role) && withStreamed(chat, runId, message)),
      ...(records.length > 0 && { streamingTools: mergeToolRecords(streamingTools, records) }),
      ...((error || runError) && { error: null, runError: null }),
    }
  })
}

/**
 * The turn key is derived from the messages after the removal, so it fits the list that is stored
 * with it.
 */
function withStreamed(chat: ChatState, runId: string, message: ChatMessage): Partial<ChatState> {
  // A message that seemed complete may be continued. In that case, it is shown as the growing one again.
  const messages = withoutMessage(withReplacedStream(chat, message), message.id)
  const _turnKey = turnKeyOf(messages, chat.currentSessionKey, runId)
  return { messages, streamingMessage: { ...message, _turnKey, _runId: runId } }
}

/**
 * Returns the same array if there is nothing to remove, so a delta doesn't create a new list here.
 * Without an id, no message is removed.
 */
const withoutMessage = (messages: ChatMessage[], id: string | undefined): ChatMessage[] =>
  id && messages.some(message => message.id === id) ? messages.filter(message => message.id !== id) : messages
