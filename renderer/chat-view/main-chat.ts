import type { AgentRecord } from "../../common/host/agents.ts"
import { agentSessionKey } from "../../common/session-keys.ts"
import { workspaceOf } from "../chat-state/workspace.ts"

/** Where a message goes on that is sent to an agent from another one's chat. A chat that has begun stays in its folder. */
export function mainChatOf({ id, mainSessionKey, workspace }: AgentRecord) {
  const sessionKey = mainSessionKey || agentSessionKey(id)
  return { sessionKey, workspacePath: workspaceOf(sessionKey) || workspace }
}
