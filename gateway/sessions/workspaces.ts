import { mkdirSync } from "node:fs"
import { currentConfig } from "../config/config.ts"
import { expandPath, homePath } from "../config/paths.ts"
import { recordedFolder } from "./replay-table.ts"
import { parseSessionKey } from "./session-key.ts"

/** The agent's own workspace, else the default of all agents, else the one in the home folder. */
export function agentWorkspace(agentId: string): string {
  const { agents } = currentConfig()
  const own = agents?.list?.find(agent => agent.id === agentId)?.workspace
  return expandPath(own) ?? expandPath(agents?.defaults?.workspace) ?? homePath("workspace")
}

/** Where a run of this session works: the folder that the chat was opened in, else the agent's workspace. */
export function sessionFolder(sessionKey: string): string {
  return recordedFolder(sessionKey) ?? agentWorkspace(parseSessionKey(sessionKey).agentId)
}

export function createWorkspaces() {
  const ids = currentConfig().agents?.list?.map(agent => agent.id) ?? []
  for (const id of new Set(["main", ...ids])) mkdirSync(agentWorkspace(id), { recursive: true })
}
