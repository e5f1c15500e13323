import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { isNoteName } from "./note-paths.ts"
import { isSkipped } from "./skipped-names.ts"

/**
 * Returns the paths of all notes below a folder, in the order in which the folders list them. Each begins with `start`.
 * Follows no links. Node's recursive `readdir` does, and two links to their own folder keep it busy forever.
 */
export async function listNotes(folder: string, start = ""): Promise<string[]> {
  const files = await readdir(folder, { withFileTypes: true })
  const lists = files
    .filter(({ name }) => !isSkipped(name))
    .map(async file => {
      const path = `${start}/${file.name}`
      if (file.isDirectory()) return listNotes(join(folder, file.name), path).catch(() => [])
      return file.isFile() && isNoteName(file.name) ? [path] : []
    })
  return (await Promise.all(lists)).flat()
}
