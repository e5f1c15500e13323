import i18next from "i18next"
import { toast } from "sonner"
import { getEffectiveModelRefForSession } from "../../chat-state/effective-model.ts"
import { mainChatOf } from "../../chat-state/main-chat.ts"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { markSessionNotCreated } from "../../chat-state/sessions/change-session.ts"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import type { SendPrompt } from "../../chat-view/composer/send-draft.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import type { PromptMedia } from "../session/types.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { type ChatPlace, hasLoadFailed, isSessionOpen, loadChat } from "./load-chat.ts"

type Attachments = Parameters<SendPrompt>[1]

/**
 * Sends the user's prompt, to another agent's chat if one was chosen. If that chat isn't loaded yet, the prompt is
 * queued until it is, even if the user opens another chat meanwhile. Returns false if it could not be sent, for the
 * composer to take it back. Settles at the end of the turn, or immediately if an earlier prompt has to finish first.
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
  // Must precede `sendPrompt`: a chat that still counts as new would be prepared again, which empties it.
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
  // If the chat is shown, a banner gives the reason.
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
