import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import type { FolderEntry } from "../page/dialogs/dialog-messages.ts"

/** Lists a folder, subfolders first. Leaves out entries that can't be read, such as broken links. */
export async function folderContent(folder: string, language: string): Promise<FolderEntry[]> {
  const names = await readdir(folder)
  const entries = await Promise.all(names.map(name => readEntry(folder, name)))
  const { compare } = new Intl.Collator(language, { numeric: true })
  return entries
    .filter(entry => entry !== undefined)
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name))
}

async function readEntry(folder: string, name: string): Promise<FolderEntry | undefined> {
  try {
    const found = await stat(join(folder, name))
    return { name, isFolder: found.isDirectory(), size: found.size, modified: found.mtimeMs }
  } catch {
    return undefined
  }
}
