import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { getBrantlixStateDir } from "./paths.ts"

/** The agents that have files, also those that the settings no longer name. */
export async function listAgentFolders(): Promise<string[]> {
  const folder = join(getBrantlixStateDir(), "agents")
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter(entry => entry.isDirectory()).map(({ name }) => name)
}
