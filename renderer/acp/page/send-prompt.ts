import { getEffectiveModelRefForSession } from "../../chat-state/effective-model.ts"
import { useChatStore } from "../../chat-state/store.ts"
import type { SendPrompt } from "../../chat-view/composer/send-draft.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useAcpSessionStore } from "../session/store.ts"
import type { PromptMedia } from "../session/types.ts"
import { type ChatPlace, isSessionOpen, loadChat } from "./load-session.ts"
import { findFolder, isSameFolder } from "./real-paths.ts"

type Attachments = Parameters<SendPrompt>[1]

/**
 * Sends what the user has written, if need be to another agent's chat. False when it could not be sent: then the
 * composer puts it back. Settles at the end of the whole turn.
 */
export async function sendFromPage(
  page: ChatPlace,
  [text, attachments, targetAgentId]: Parameters<SendPrompt>,
  onStart: () => void,
): Promise<boolean> {
  const { sessions, selectAcpSession } = useChatStore.getState()
  const target = placeOfAgent(targetAgentId, page.workspacePath) ?? page
  const { sessionKey, workspacePath } = target
  const entry = sessions.find(({ key }) => key === sessionKey)
  const isNew = !entry || entry.createdLocally === true
  if (target !== page) selectAcpSession(sessionKey, workspacePath)

  if (!isSameFolder(workspacePath, page.workspacePath) && !(await findFolder(workspacePath))) return false
  if ((isNew || !isSessionOpen(target)) && !(await loadChat(target, isNew))) return false

  const media = mediaOf(attachments)
  const title = text.trim() || media.map(({ fileName }) => fileName).join(", ")
  // Before the prompt: a chat that still counts as new would be prepared again, and emptied.
  useChatStore.getState().acknowledgeAcpSessionCreated(sessionKey, workspacePath, title)
  const modelRef = getEffectiveModelRefForSession(sessionKey)
  const turn = useAcpSessionStore.getState().sendPrompt({
    sessionKey,
    cwd: workspacePath,
    message: text,
    ...(modelRef && { modelRef }),
    ...(media.length > 0 && { media }),
  })
  requestAnimationFrame(() => onStart())
  return turn
}

function placeOfAgent(agentId: string | undefined, fallbackPath: string): ChatPlace | undefined {
  const agent = agentId && useAgentsStore.getState().agents.find(({ id }) => id === agentId)
  if (!agent) return undefined
  return {
    sessionKey: agent.mainSessionKey || `agent:${agentId}:main`,
    workspacePath: agent.workspace || fallbackPath,
  }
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
