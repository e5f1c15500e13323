import i18next from "i18next"
import { agentIdFromSessionKey } from "../../../../common/session-keys.ts"
import { errorMessage } from "../../../core/errors.ts"
import { getChat } from "../../chat-store.ts"
import { handleAdmission, refreshAdmissions } from "../../runs/handle-admission.ts"
import { markSessionNotCreated } from "../../sessions/change-session.ts"
import type { ChatMessage } from "../../types.ts"
import { stopOnGateway } from "../abort-run.ts"
import { changeTurn } from "../change-turn.ts"
import { stoppedRuns } from "../ended-runs.ts"
import { endTurn } from "../transitions.ts"
import { changeOutboxMessage, type OutboxMessage, outboxSaved } from "./message-outbox.ts"
import { isRequestTimeout, sendToGateway } from "./send-request.ts"
import type { SentMessage } from "./user-message.ts"

/**
 * Sends a message to the gateway. If it asks for a note to be saved, the page does that itself, and only sends the
 * message if that fails.
 */
export async function deliver(kept: OutboxMessage): Promise<void> {
  const { sessionKey, message, typed, attachments } = kept
  const { id } = message
  const { currentSessionKey, messages } = getChat()
  const before =
    currentSessionKey === sessionKey
      ? messages.slice(
          0,
          messages.findIndex(one => one.id === id),
        )
      : []
  try {
    const { saveToKnowledgeOnRequest, attachKnowledgeContext } = await import("../../knowledge/index.ts")
    const saving = await saveToKnowledgeOnRequest(typed, attachments)
    if (saving.saved)
      return showSaved(sessionKey, message, i18next.t("chat:knowledgeSave.saved", { ...saving }))

    const text = await attachKnowledgeContext(saving.message, before)
    // Otherwise, a crash could leave the message both in the composer and in the chat.
    await outboxSaved
    const { admission } = await sendToGateway({ sessionKey, id, text, attachments })
    console.info(`[sendMessage] RPC result: success=true, runId=${admission?.runId ?? "none"}`)
    if (admission) handleAdmission(admission)
    if (admission?.reason === "gateway_interrupted") changeOutboxMessage(id, { isRefused: true })
    // The user stopped the reply before the gateway had received the message.
    if (stoppedRuns.has(id)) await stopOnGateway(sessionKey, id)
  } catch (error) {
    if (!isRequestTimeout(error)) return failSend(sessionKey, id, error)
    console.warn(`[sendMessage] Recoverable chat.send timeout, keeping poll alive: ${errorMessage(error)}`)
    await refreshAdmissions(sessionKey, agentIdFromSessionKey(sessionKey))
  } finally {
    changeOutboxMessage(id, { isSending: false })
  }
}

/** Marks a chat as unknown to the gateway if its only message didn't reach it. */
function markChatUnknown(sessionKey: string, id: string): void {
  const { currentSessionKey, messages } = getChat()
  const isOnly = currentSessionKey === sessionKey && messages.every(message => message.id === id)
  if (isOnly) markSessionNotCreated(sessionKey)
}

/**
 * Shows that the note was saved. The gateway knows neither message, so the reply is frozen, or the next history would
 * remove it.
 */
function showSaved(sessionKey: string, { id, _turnKey }: SentMessage, text: string): void {
  // In Markdown, two spaces keep a line break.
  const content = text.replaceAll("\n", "  \n")
  const reply: ChatMessage = {
    role: "assistant",
    content,
    timestamp: Date.now(),
    _turnKey,
    _runId: id,
    _renderKey: `${_turnKey}:message:knowledge-save:0`,
    _displayTextSnapshot: content,
  }
  markChatUnknown(sessionKey, id)
  changeOutboxMessage(id, { isNote: true })
  changeTurn(sessionKey, turn => {
    const position = turn.messages.findIndex(message => message.id === id) + 1
    const answered = { ...turn, messages: turn.messages.toSpliced(position, 0, reply) }
    const isOfTurn = turn.activeRunId === id
    return isOfTurn ? endTurn(answered, { sessionKey, admissions: getChat().admissions }) : answered
  })
}

function failSend(sessionKey: string, id: string, failure: unknown): void {
  const error = errorMessage(failure ?? "") || "Failed to send message"
  console.warn("[sendMessage] The message could not be sent:", failure)
  markChatUnknown(sessionKey, id)
  changeOutboxMessage(id, { error })
  changeTurn(sessionKey, turn => {
    const isOfTurn = turn.activeRunId === id
    return { ...(isOfTurn && endTurn(turn, { sessionKey, admissions: getChat().admissions })), error }
  })
}
