import { agentSessionKey } from "../../../../common/session-keys.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { getChat } from "../../chat-store.ts"
import { noteLiveChange } from "../../history/load/load-state.ts"
import { loadHistory } from "../../history/load-history.ts"
import { freezeDisplayText } from "../../history/turns.ts"
import { mainChatOf } from "../../main-chat.ts"
import { extractMessageText } from "../../message-text/display-text.ts"
import { workspaceOf } from "../../session-workspace.ts"
import { withWrittenSession } from "../../sessions/change-session.ts"
import { newChatEntry } from "../../sessions/chat-list-entries.ts"
import { deletingSessions, deletionOperations, isSessionRemoved } from "../../sessions/session-tracking.ts"
import { showSession } from "../../sessions/switch-session.ts"
import type { ChatMessage, ChatTurnActions } from "../../types.ts"
import { changeTurn } from "../change-turn.ts"
import { stoppedRuns } from "../ended-runs.ts"
import { cancelDeferredFailure } from "../events/fail-turn.ts"
import { beginTurn } from "../transitions.ts"
import { promptOfRun } from "../turn-messages.ts"
import { deliver } from "./deliver-message.ts"
import { deliverInOrder } from "./delivery-queue.ts"
import { type OutboxMessage, putIntoOutbox, removeFromOutbox, useOutbox } from "./message-outbox.ts"
import { cacheFiles, userMessage } from "./user-message.ts"

/** Shows the message immediately. While a reply is in progress, the message is queued below it. */
export const sendMessage: ChatTurnActions["sendMessage"] = async (
  text,
  attachments = [],
  targetAgentId,
  renderedTexts,
  selectedSkill,
) => {
  const typed = text.trim()
  if (!typed && !attachments.length) return false
  const sessionKey = agentMainSessionKey(targetAgentId) ?? getChat().currentSessionKey
  // Must precede anything asynchronous, since the composer no longer has the text.
  const kept = addToOutbox({ sessionKey, typed, attachments }, selectedSkill)
  if (!(await openTarget(sessionKey))) {
    removeFromOutbox(kept.message.id)
    return false
  }
  cacheFiles(attachments)
  await send(kept, renderedTexts)
  return true
}

function addToOutbox(
  { sessionKey, typed, attachments }: Pick<OutboxMessage, "sessionKey" | "typed" | "attachments">,
  selectedSkill: ChatMessage["_selectedSkill"] | null,
): OutboxMessage {
  const message = userMessage(sessionKey, typed, attachments)
  if (selectedSkill) message._selectedSkill = selectedSkill
  const kept = { sessionKey, message, typed, attachments, isSending: true }
  putIntoOutbox(kept)
  return kept
}

/** Retries a message that has no reply. */
export async function retryMessage(id: string): Promise<void> {
  const find = () => useOutbox.getState().get(id)
  const kept = find()
  if (!kept || kept.isSending) return
  if (!kept.isRefused) {
    stoppedRuns.delete(id)
    // The gateway resumes a message that it already has, in its place. Any other one becomes the latest message.
    const message = kept.isStored ? kept.message : { ...kept.message, timestamp: Date.now() / 1000 }
    const again = { ...kept, message, isSending: true, error: undefined }
    putIntoOutbox(again)
    await send(again)
  }
  if (!find()?.isRefused || deletingSessions.has(kept.sessionKey)) return
  removeFromOutbox(id)
  if (!kept.isStored) {
    changeTurn(kept.sessionKey, ({ messages }) => ({ messages: messages.filter(one => one.id !== id) }))
  }
  // Another chat may be open by now.
  await send(addToOutbox(kept, kept.message._selectedSkill))
}

async function send(kept: OutboxMessage, renderedTexts?: ReadonlyMap<string, string>): Promise<void> {
  showMessage(kept, renderedTexts)
  await deliverInOrder(kept.sessionKey, () => deliver(kept))
}

function agentMainSessionKey(agentId: string | null | undefined): string | null {
  if (!agentId) return null
  const id = agentId.trim().toLowerCase() || "main"
  const agent = useAgentsStore.getState().agents.find(one => one.id === id)
  return agent ? mainChatOf(agent).sessionKey : agentSessionKey(id)
}

/** Returns false if the chat is being deleted. */
async function openTarget(sessionKey: string): Promise<boolean> {
  if (deletingSessions.has(sessionKey)) return false
  if (sessionKey !== getChat().currentSessionKey) {
    showSession(sessionKey, newChatEntry(sessionKey))
    if (!isSessionRemoved(sessionKey)) await loadHistory(true)
    if (deletingSessions.has(sessionKey)) return false
  }
  // A message to a deleted chat creates it again.
  deletionOperations.delete(sessionKey)
  return true
}

function showMessage(
  { sessionKey, message, typed, isStored }: OutboxMessage,
  renderedTexts: ReadonlyMap<string, string> | undefined,
): void {
  noteLiveChange(sessionKey)
  changeTurn(
    sessionKey,
    turn => {
      const others = turn.messages.filter(({ id }) => id !== message.id)
      const messages = isStored ? turn.messages : [...others, message]
      // The reply in progress isn't frozen, since the user hasn't read all of it.
      const firstOpen = turn.sending
        ? turn.messages.find(({ _runId }) => _runId === turn.activeRunId)
        : promptOfRun(messages, message.id)
      const frozen = freezeDisplayText(messages, firstOpen?._turnKey ?? "", renderedTexts, extractMessageText)
      if (turn.sending) return { messages: firstOpen ? frozen : messages, error: null }
      cancelDeferredFailure()
      const begun = beginTurn({ ...turn, messages: frozen }, message.id)
      return { messages: frozen, ...begun, error: null, runError: null }
    },
    withWrittenSession(getChat(), sessionKey, { workspacePath: workspaceOf(sessionKey), text: typed }),
  )
}

/**
 * "Continue from where you were interrupted. Keep what is finished, and don't repeat completed operations that have
 * side effects."
 */
const continuation = "请从上次中断的位置继续执行，保留已经完成的结果，不要重复执行已完成的副作用操作。"

export async function continueRun(runId: string): Promise<void> {
  const { runtimeRuns, currentSessionKey } = getChat()
  const run = runtimeRuns[runId]
  if (!run?.canContinue || run.sessionKey !== currentSessionKey) return
  // The reply continues below, so nobody has to send the prompt again.
  if (useOutbox.getState().get(runId)?.isStored) removeFromOutbox(runId)
  await sendMessage(continuation)
}
