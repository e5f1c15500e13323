import { randomUUID } from "node:crypto"
import { renameSync, writeFileSync } from "node:fs"
import { lstat, mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises"
import { dirname, join, relative } from "node:path"
import { writeFileAtomic } from "../../core/files/write-file-atomic.ts"
import { logger } from "../../core/logger.ts"
import { isDiskFull } from "../../core/text-of.ts"
import { listNotes } from "./list-notes.ts"

/**
 * The start of the names of temporary folders. A text is first stored there in full, so that no note remains half
 * written (an atomic write).
 */
const folderPrefix = ".saving-"
const newFolderPath = (vault: string) => join(vault, folderPrefix + randomUUID())

/** Saves a new note. Returns false if there is a file of that name already. */
export async function saveNewFile(vault: string, path: string, text: string): Promise<boolean> {
  const folder = newFolderPath(vault)
  // Hidden, so that `completeInterruptedWrites` doesn't take it for the new text of an existing note after a kill.
  const whole = join(folder, ".new")
  try {
    await writeFileAtomic(whole, text)
    writeFileSync(path, "", { flag: "wx" })
    renameSync(whole, path)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false
    throw error
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * Changes a note. Notes are listed by the day on which they were created, so a changed one must remain the same file,
 * and can't be replaced atomically. A copy of the whole text is kept until the note is written: after a kill, the next
 * start completes it.
 */
export async function saveInPlace(vault: string, path: string, text: string): Promise<void> {
  const folder = newFolderPath(vault)
  const savedCopy = join(folder, relative(vault, path))
  try {
    await writeFileAtomic(savedCopy, text)
    await overwriteNote(savedCopy, path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function overwriteNote(savedCopy: string, path: string): Promise<void> {
  try {
    await writeFile(path, await readFile(savedCopy), { flush: true })
  } catch (error) {
    // The old text is already lost, and there is no room for a second copy of the new one, so the first copy becomes
    // the note.
    if (!isDiskFull(error)) throw error
    await rename(savedCopy, path)
  }
}

/**
 * Completes the writes that a kill has interrupted. Follows no links in the vault: if somebody else has made it, it can
 * contain "interrupted writes" and links, to write a file of their choice into the home folder, or to get one from
 * there.
 */
export async function completeInterruptedWrites(vault: string): Promise<void> {
  for (const entry of await readdir(vault, { withFileTypes: true })) {
    if (!entry.name.startsWith(folderPrefix) || !entry.isDirectory()) continue
    await completeWrites(vault, join(vault, entry.name)).catch(error =>
      logger.warn("Failed to complete the interrupted write of a note:", error),
    )
  }
}

async function completeWrites(vault: string, folder: string): Promise<void> {
  // The list has no hidden files: they are incomplete themselves.
  for (const note of await listNotes(folder)) {
    const [savedCopy, path] = [join(folder, note), join(vault, note)]
    if ((await isBehindLink(vault, path)) || !(await isUnfinished(savedCopy, path))) continue
    await mkdir(dirname(path), { recursive: true })
    await overwriteNote(savedCopy, path)
  }
  await rm(folder, { recursive: true, force: true })
}

/** Whether a path is a link, or below one in the vault. The page lists no notes there. */
export async function isBehindLink(vault: string, path: string): Promise<boolean> {
  if (path.length <= vault.length) return false
  const entry = await lstat(path).catch(() => undefined)
  return entry?.isSymbolicLink() || isBehindLink(vault, dirname(path))
}

/** Whether the note still has to get the saved text. False if somebody has written another text since. */
async function isUnfinished(savedCopy: string, path: string): Promise<boolean> {
  const [saved, note] = await Promise.all([stat(savedCopy), stat(path).catch(() => undefined)])
  if (!note) return true
  // It can be a named pipe, and writing to that would never end.
  if (!note.isFile()) return false
  if (note.mtimeMs <= saved.mtimeMs) return true
  const [whole, part] = await Promise.all([readFile(savedCopy), readFile(path)])
  return part.equals(whole.subarray(0, part.length))
}
