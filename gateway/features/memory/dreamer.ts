import { currentConfig } from "../../config/config.ts"
import { isObject } from "../../config/parse-json.ts"
import { agentWorkspace, defaultAgent } from "../../sessions/workspaces.ts"

/** Returns the agent that dreams, and its workspace. */
export function dreamer() {
  const agentId = defaultAgent()
  return { agentId, workspace: agentWorkspace(agentId) }
}

export function areDreamsEnabled(): boolean {
  const dreaming = currentConfig().plugins?.entries?.["memory-core"]?.config?.dreaming
  return isObject(dreaming) && dreaming.enabled === true
}
