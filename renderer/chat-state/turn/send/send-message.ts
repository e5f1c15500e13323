import { useAgentsStore } from "../../../core/stores/agents.ts"
import { noteLiveChange } from "../../history/load/memory.ts"
import { loadHistory } from "../../history/load-history.ts"
import { keepPendingMessage } from "../../history/merge/pending-messages.ts"
import { freezeDisplayText } from "../../history/turns.ts"
import { extractMessageText } from "../../message-text/display-text.ts"
import { writtenIn } from "../../sessions/change-session.ts"
import { newChatEntry } from "../../sessions/entries.ts"
import { deletingSessions, deletions, isSessionRemoved } from "../../sessions/memory.ts"
import { openSession } from "../../sessions/switch.ts"
import { getChat } from "../../state.ts"
import type { ChatTurnActions } from "../../types.ts"
import { workspaceOf } from "../../workspace.ts"
import { changeTurn } from "../change-turn.ts"
import { cancelDeferredFailure } from "../events/fail-turn.ts"
import { beginTurn } from "../transitions.ts"
import { type Delivery, deliver } from "./deliver.ts"
import { deliverInOrder } from "./deliveries.ts"
import { rememberFiles, userMessage } from "./user-message.ts"

/** Shows the message at once. While a reply is under way it waits below it. */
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
  if (!(await openTarget(sessionKey))) return false

  const message = userMessage(sessionKey, typed, attachments)
  if (selectedSkill) message._selectedSkill = selectedSkill
  const delivery = { sessionKey, message, typed, attachments }
  showMessage(delivery, renderedTexts)
  rememberFiles(attachments)
  await deliverInOrder(sessionKey, () => deliver(delivery))
  return true
}

function agentMainSessionKey(agentId: string | null | undefined): string | null {
  if (!agentId) return null
  const id = agentId.trim().toLowerCase() || "main"
  const agent = useAgentsStore.getState().agents.find(one => one.id === id)
  return agent?.mainSessionKey || `agent:${id}:main`
}

/** False when the chat is being deleted. */
async function openTarget(sessionKey: string): Promise<boolean> {
  if (deletingSessions.has(sessionKey)) return false
  if (sessionKey !== getChat().currentSessionKey) {
    openSession(sessionKey, newChatEntry(sessionKey))
    if (!isSessionRemoved(sessionKey)) await loadHistory(true)
    if (deletingSessions.has(sessionKey)) return false
  }
  // Whoever writes in a chat that was deleted begins it anew.
  deletions.delete(sessionKey)
  return true
}

function showMessage(
  { sessionKey, message, typed }: Delivery,
  renderedTexts: ReadonlyMap<string, string> | undefined,
): void {
  keepPendingMessage(sessionKey, { message, sentAt: Date.now() })
  noteLiveChange(sessionKey)
  changeTurn(
    sessionKey,
    turn => {
      const messages = [...turn.messages, message]
      // The reply in progress has not been read to its end yet.
      const firstOpen = turn.sending
        ? turn.messages.find(({ _runId }) => _runId === turn.activeRunId)
        : message
      const frozen = freezeDisplayText(messages, firstOpen?._turnKey ?? "", renderedTexts, extractMessageText)
      if (turn.sending) return { messages: firstOpen ? frozen : messages, error: null }
      cancelDeferredFailure()
      const begun = beginTurn({ ...turn, messages: frozen }, message.id)
      return { messages: frozen, ...begun, error: null, runError: null }
    },
    writtenIn(getChat(), sessionKey, { workspacePath: workspaceOf(sessionKey), text: typed }),
  )
}

/** "Go on where it was interrupted; keep what is done, and repeat nothing that has an effect." */
const continuation = "请从上次中断的位置继续执行，保留已经完成的结果，不要重复执行已完成的副作用操作。"

/** Asks for the rest of a run that has stopped early. */
export async function continueRun(runId: string): Promise<void> {
  const { runtimeRuns, currentSessionKey } = getChat()
  const run = runtimeRuns[runId]
  if (run?.canContinue && run.sessionKey === currentSessionKey) await sendMessage(continuation)
}
