import i18next from "i18next"
import { toast } from "sonner"
import { getEffectiveModelRefForSession } from "../../chat-state/effective-model.ts"
import { mainChatOf } from "../../chat-state/main-chat.ts"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { markSessionNotCreated } from "../../chat-state/sessions/change-session.ts"
import { findSession } from "../../chat-state/sessions/entries.ts"
import { useChatStore } from "../../chat-state/store.ts"
import type { SendPrompt } from "../../chat-view/composer/send-draft.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useAcpSessionStore } from "../session/store.ts"
import type { PromptMedia } from "../session/types.ts"
import { type ChatPlace, hasLoadFailed, isSessionOpen, loadChat } from "./load-session.ts"

type Attachments = Parameters<SendPrompt>[1]

/**
 * Sends what the user has written, if need be to another agent's chat. The prompt may be ahead of its chat: it goes out
 * as soon as the chat is there, wherever the user has gone meanwhile. False when it could not be sent: then the composer
 * puts it back. Settles at the end of the whole turn.
 */
export async function sendFromPage(
  page: ChatPlace,
  [text, attachments, targetAgentId]: Parameters<SendPrompt>,
  onStart: () => void,
): Promise<boolean> {
  const { sessions, selectAcpSession, acknowledgeAcpSessionCreated } = useChatStore.getState()
  const target = placeOfAgent(targetAgentId, page.workspacePath) ?? page
  const { sessionKey, workspacePath } = target
  const entry = findSession(sessions, sessionKey)
  const isNew = !entry || entry.createdLocally === true
  if (target !== page) selectAcpSession(sessionKey, workspacePath)
  if (isNew || !isSessionOpen(target)) {
    loadChat(target, isNew).catch(error => console.error("A chat could not be loaded:", error))
  }

  const media = mediaOf(attachments)
  const title = typedPrompt(text).trim() || media.map(({ fileName }) => fileName).join(", ")
  // Before the prompt: a chat that still counts as new would be prepared again, and emptied.
  acknowledgeAcpSessionCreated(sessionKey, workspacePath, title)
  const modelRef = getEffectiveModelRefForSession(sessionKey)
  const turn = useAcpSessionStore.getState().sendPrompt({
    sessionKey,
    cwd: workspacePath,
    message: text,
    ...(modelRef && { modelRef }),
    ...(media.length > 0 && { media }),
  })
  requestAnimationFrame(() => onStart())

  const isSent = await turn
  if (!isSent && isNew && hasLoadFailed(sessionKey)) markSessionNotCreated(sessionKey)
  // In the shown chat a banner tells the reason.
  if (!isSent && useChatStore.getState().currentSessionKey !== sessionKey) {
    toast.error(i18next.t("chat:acp.promptFailed"), { description: title })
  }
  return isSent
}

function placeOfAgent(agentId: string | undefined, fallbackPath: string): ChatPlace | undefined {
  const agent = agentId && useAgentsStore.getState().agents.find(({ id }) => id === agentId)
  if (!agent) return undefined
  const { sessionKey, workspacePath } = mainChatOf(agent)
  return { sessionKey, workspacePath: workspacePath || fallbackPath }
}

const mediaOf = (attachments: Attachments = []): PromptMedia[] =>
  attachments
    .filter(({ status }) => status === "ready")
    .map(({ id, stagedPath, fileName, mimeType }) => ({
      filePath: stagedPath,
      stagingId: id,
      fileName,
      mimeType,
    }))
