import { readdir } from "node:fs/promises"
import { join } from "node:path"

/**
 * Lists all files below a folder of downloaded files. Throws if there is a link, which could lead to any file of this
 * machine.
 */
export async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  if (entries.some(entry => entry.isSymbolicLink())) {
    throw new Error("Skill archive contains a symbolic link")
  }
  return entries.filter(entry => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name))
}
