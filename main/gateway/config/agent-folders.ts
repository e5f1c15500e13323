import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { getBrantlixHome, getBrantlixStateDir } from "./paths.ts"

/** Returns the folder of an agent's chats and keys. The gateway names it in lower case, however the id is written. */
export const runtimeDirOf = (agentId: string) => join(getBrantlixStateDir(), "agents", agentId.toLowerCase())

/** Returns the workspace folder that the application creates for a new agent. */
export const managedWorkspaceOf = (agentId: string) => join(getBrantlixHome(), `workspace-${agentId}`)

/** Lists the agents that have a folder, including those that are no longer in the configuration. */
export async function listAgentFolders(): Promise<string[]> {
  const folder = join(getBrantlixStateDir(), "agents")
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter(entry => entry.isDirectory()).map(({ name }) => name)
}
