import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { getBrantlixHome, getBrantlixStateDir } from "./paths.ts"

/** The gateway keeps an agent's chats and keys here, in small letters however the id is written. */
export const runtimeDirOf = (agentId: string) => join(getBrantlixStateDir(), "agents", agentId.toLowerCase())

/** Where an agent works that was made here. */
export const managedWorkspaceOf = (agentId: string) => join(getBrantlixHome(), `workspace-${agentId}`)

/** The agents that have files, also those that the settings no longer name. */
export async function listAgentFolders(): Promise<string[]> {
  const folder = join(getBrantlixStateDir(), "agents")
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter(entry => entry.isDirectory()).map(({ name }) => name)
}
