import { readdirSync } from "node:fs"
import { currentConfig } from "../config/config.ts"
import { expandPath, statePath } from "../config/paths.ts"

/** Where an agent's credentials and its registry of models are. */
export function agentFolder(agentId: string): string {
  const own = currentConfig().agents?.list?.find(agent => agent.id === agentId)?.agentDir
  return expandPath(own) ?? statePath("agents", agentId, "agent")
}

/** Those of all agents, also of such that the settings no longer name. */
export function agentFolders(): string[] {
  const configured = currentConfig().agents?.list?.map(({ id }) => id) ?? []
  return [...new Set([...configured, ...foldersIn(statePath("agents"))].map(agentFolder))]
}

function foldersIn(path: string): string[] {
  try {
    return readdirSync(path)
  } catch {
    return []
  }
}
