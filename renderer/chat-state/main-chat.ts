import type { AgentRecord } from "../../common/host/agents.ts"
import { agentSessionKey } from "../../common/session-keys.ts"
import { isWorkspaceAvailable } from "../core/chat-list/use-workspace-availability.ts"
import { workspaceOf } from "./session-workspace.ts"
import { newSessionKey } from "./sessions/new-session.ts"

/** New chats with agents whose main chat has lost its folder, by agent id. */
const replacementChats = new Map<string, string>()

const mainKeyOf = ({ id, mainSessionKey }: AgentRecord) => mainSessionKey || agentSessionKey(id)

/** Returns the chat that receives a message to another agent. An existing chat keeps its folder. */
export function mainChatOf(agent: AgentRecord) {
  const sessionKey = replacementChats.get(agent.id) ?? mainKeyOf(agent)
  return { sessionKey, workspacePath: workspaceOf(sessionKey) || agent.workspace }
}

/** Whether a message to the agent begins a new chat, since the main one has lost its folder. See `checkMainChat`. */
export const beginsNewChat = ({ id }: AgentRecord) => replacementChats.has(id)

/**
 * Checks whether the folder of an agent's main chat still exists. If it doesn't, a new chat replaces the main one. To
 * be called when the user chooses the agent.
 */
export async function checkMainChat(agent: AgentRecord): Promise<void> {
  const { id, workspace } = agent
  const path = workspaceOf(mainKeyOf(agent)) || workspace
  const isThere = path === workspace || (await isWorkspaceAvailable(path).catch(() => true))
  if (isThere) replacementChats.delete(id)
  else if (!replacementChats.has(id)) replacementChats.set(id, newSessionKey(id))
}
