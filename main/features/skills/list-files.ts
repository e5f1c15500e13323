import { readdir } from "node:fs/promises"
import { join } from "node:path"

/**
 * Lists all files below a folder of downloaded files. Throws if there is a link, which could lead to any file of this
 * machine. Node's recursive `readdir` would follow it first, and two links to their own folder keep it busy forever.
 */
export async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  if (entries.some(entry => entry.isSymbolicLink())) {
    throw new Error("Skill archive contains a symbolic link")
  }
  const lists = entries.map(async entry => {
    const path = join(folder, entry.name)
    return entry.isDirectory() ? listFiles(path) : entry.isFile() ? [path] : []
  })
  return (await Promise.all(lists)).flat()
}
