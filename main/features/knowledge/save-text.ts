import { randomUUID } from "node:crypto"
import { closeSync, constants, existsSync, mkdirSync, openSync, writeFileSync } from "node:fs"
import { mkdir, readdir, readFile, rename, stat, writeFile } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { onlyFile } from "../../chat/files/open-for-reading.ts"
import { removeLeftover } from "../../core/files/remove-leftover.ts"
import { logger } from "../../core/logger.ts"
import { listNotes } from "./list-notes.ts"
import { maxNoteBytes } from "./note-paths.ts"
import { isBehindLink, openInside } from "./open-inside.ts"

/**
 * The start of the names of temporary folders. A text is first stored there in full, so that no note remains half
 * written (an atomic write).
 */
const folderPrefix = ".saving-"

/** Thrown if a note's old text may be lost, and the new one is complete only in the temporary folder. */
class TruncatedNoteError extends Error {}

/**
 * Creates a temporary folder for the time of `save`, or until the next start after a `TruncatedNoteError`. On Linux,
 * `save` gets a path that leads there even if a colleague replaces the folder with a link meanwhile. Otherwise, a file
 * of that name behind the link would be overwritten.
 */
async function inNewFolder(vault: string, save: (folder: string) => Promise<void>): Promise<void> {
  const path = join(vault, folderPrefix + randomUUID())
  mkdirSync(path, { mode: 0o700 })
  const isLinux = process.platform === "linux"
  const folder = isLinux ? openSync(path, constants.O_DIRECTORY | constants.O_NOFOLLOW) : undefined
  let isNeeded = false
  try {
    await save(placeOf(folder, path))
  } catch (error) {
    isNeeded = error instanceof TruncatedNoteError
    throw isNeeded ? (error as Error).cause : error
  } finally {
    if (folder !== undefined) closeSync(folder)
    if (!isNeeded) await removeLeftover(path)
  }
}

/** Returns a path that leads to an open folder, whatever is at its own path by now. */
function placeOf(folder: number | undefined, path: string): string {
  const place = `/proc/self/fd/${folder}`
  // Without /proc, as in some containers, the folder's own path has to do.
  return existsSync(place) ? place : path
}

/**
 * Writes a text into a new folder. Its name is hidden, so that `completeInterruptedWrites` doesn't take it for the new
 * text of a note after a kill.
 */
async function writeWhole(folder: string, text: string): Promise<string> {
  const path = join(folder, ".new")
  await writeFile(path, text, { flag: "wx", mode: 0o600, flush: true })
  return path
}

/** Saves a new note. Returns false if there is a file of that name already. */
export async function saveNewFile(vault: string, path: string, text: string): Promise<boolean> {
  // Checked before the copy exists: after a kill, the next start would take the other note for an interrupted save.
  if (existsSync(path)) return false
  try {
    await saveInPlace(vault, path, text, { isNew: true })
    return true
  } catch (error) {
    const { code, syscall } = error as NodeJS.ErrnoException
    // Some file servers give the same code if a file can't be replaced.
    if (code === "EEXIST" && syscall === "open") return false
    throw error
  }
}

/**
 * Changes a note. Notes are listed by the day on which they were created, so a changed one must remain the same file,
 * and can't be replaced atomically. A copy of the whole text is kept until the note is written: after a kill, the next
 * start completes it. With `isNew`, throws EEXIST if there is a file of that name.
 */
export function saveInPlace(
  vault: string,
  path: string,
  text: string,
  { isNew = false } = {},
): Promise<void> {
  return inNewFolder(vault, async folder => {
    const savedCopy = join(folder, relative(vault, path))
    const whole = await writeWhole(folder, text)
    await mkdir(dirname(savedCopy), { recursive: true })
    await rename(whole, savedCopy)
    // A new note is also written in place. If the copy replaced this empty file, some cloud drives would lose the text:
    // they would still be uploading the empty one.
    if (isNew) writeFileSync(path, "", { flag: "wx", mode: 0o600 })
    await overwriteNote(vault, path, text, savedCopy)
  })
}

async function overwriteNote(
  vault: string,
  path: string,
  text: string | Buffer,
  savedCopy: string,
): Promise<void> {
  let isOpen = false
  try {
    await using note = await openInside(vault, path, constants.O_WRONLY | constants.O_CREAT)
    isOpen = true
    await note.truncate()
    await writeFile(note, text)
    await note.sync()
  } catch (error) {
    // The old text may be lost by now, and there may be no room for a second copy of the new one. Files in GNOME's
    // network folders can't be opened for writing without being emptied. So the first copy becomes the note.
    if (!isOpen && (error as NodeJS.ErrnoException).code !== "ENOTSUP") throw error
    await replaceNote(vault, path, savedCopy).catch(failure => {
      // The note can be on another disk than the copy, or in a folder where this user may not replace files.
      if (isOpen) throw new TruncatedNoteError("A note was truncated", { cause: error })
      // Names the note: the copy means nothing to the user.
      throw Object.assign(failure, { path })
    })
  }
}

async function replaceNote(vault: string, path: string, savedCopy: string): Promise<void> {
  // With a dot at the end, since the vault itself can be a link.
  await using folder = await openInside(vault, `${dirname(path)}/.`, constants.O_DIRECTORY)
  await rename(savedCopy, join(placeOf(folder.fd, dirname(path)), basename(path)))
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
    const saved = await stat(savedCopy)
    if (saved.size > maxNoteBytes || (await isBehindLink(vault, path))) continue
    const text = await readFile(savedCopy, { flag: onlyFile })
    if (!(await isUnfinished(path, text, saved.mtimeMs))) continue
    await mkdir(dirname(path), { recursive: true })
    await overwriteNote(vault, path, text, savedCopy)
  }
  await removeLeftover(folder)
}

/** Whether the note still has to get the saved text. False if somebody has written another text since. */
async function isUnfinished(path: string, saved: Buffer, savedMs: number): Promise<boolean> {
  const note = await stat(path).catch(() => undefined)
  if (!note) return true
  // It can be a named pipe, and writing to that would never end.
  if (!note.isFile()) return false
  if (note.mtimeMs <= savedMs) return true
  if (note.size > saved.length) return false
  const part = await readFile(path)
  return part.equals(saved.subarray(0, part.length))
}
