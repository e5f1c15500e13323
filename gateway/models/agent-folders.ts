import { readdirSync } from "node:fs"
import { type Config, currentConfig } from "../config/config.ts"
import { findAgent } from "../config/find-agent.ts"
import { expandPath, statePath } from "../core/paths.ts"

/** Returns the folder with an agent's credentials and model registry. */
export function agentFolder(agentId: string, config = currentConfig()): string {
  const own = findAgent(agentId, config)?.agentDir
  return expandPath(own) ?? statePath("agents", agentId.toLowerCase(), "agent")
}

/** Returns these folders of all agents, including those that the settings no longer name. */
export function agentFolders(config: Config = currentConfig()): string[] {
  const configured = config.agents?.list?.map(({ id }) => id) ?? []
  const all = [...configured, ...foldersIn(statePath("agents"))]
  return [...new Set(all.map(id => agentFolder(id, config)))]
}

function foldersIn(path: string): string[] {
  try {
    return readdirSync(path)
  } catch {
    return []
  }
}
