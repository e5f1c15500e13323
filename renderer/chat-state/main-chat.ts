import type { AgentRecord } from "../../common/host/agents.ts"
import { agentSessionKey } from "../../common/session-keys.ts"
import { isWorkspaceAvailable } from "../core/chat-list/use-workspace-availability.ts"
import { newSessionKey } from "./sessions/new-session.ts"
import { workspaceOf } from "./workspace.ts"

/** The chats that agents begin whose main chat has lost its folder, by the agent's id. */
const newChats = new Map<string, string>()

const mainKeyOf = ({ id, mainSessionKey }: AgentRecord) => mainSessionKey || agentSessionKey(id)

/** Where a message goes on that is sent to an agent from another one's chat. A chat that has begun stays in its folder. */
export function mainChatOf(agent: AgentRecord) {
  const sessionKey = newChats.get(agent.id) ?? mainKeyOf(agent)
  return { sessionKey, workspacePath: workspaceOf(sessionKey) || agent.workspace }
}

export const beginsNewChat = ({ id }: AgentRecord) => newChats.has(id)

/** Looks whether the agent's main chat can still be written in. To be called when the agent is chosen. */
export async function checkMainChat(agent: AgentRecord): Promise<void> {
  const { id, workspace } = agent
  const path = workspaceOf(mainKeyOf(agent)) || workspace
  const isThere = path === workspace || (await isWorkspaceAvailable(path).catch(() => true))
  if (isThere) newChats.delete(id)
  else if (!newChats.has(id)) newChats.set(id, newSessionKey(id))
}
