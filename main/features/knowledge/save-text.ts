import { randomUUID } from "node:crypto"
import { renameSync, writeFileSync } from "node:fs"
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises"
import { dirname, join, relative } from "node:path"
import { writeFileAtomic } from "../../core/files/write-file-atomic.ts"
import { isDiskFull } from "../../core/text-of.ts"
import { isSkipped } from "./skipped-names.ts"

/** Nothing in a vault is ever half written: a text is first whole in a folder of its own. */
const beginning = ".saving-"
const newFolder = (vault: string) => join(vault, beginning + randomUUID())

/** Answers false when there is a file of that name. */
export async function saveNewFile(vault: string, path: string, text: string): Promise<boolean> {
  const folder = newFolder(vault)
  // Hidden, since after a kill it must not be taken for the new text of a note that was there before.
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
 * Notes are listed by the day on which they were made, so a changed note has to stay the same file, and that can't be
 * written at one stroke. The whole text waits until it is done: after a kill the next start ends it.
 */
export async function saveInPlace(vault: string, path: string, text: string): Promise<void> {
  const folder = newFolder(vault)
  const kept = join(folder, relative(vault, path))
  try {
    await writeFileAtomic(kept, text)
    await put(kept, path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function put(kept: string, path: string): Promise<void> {
  try {
    await writeFile(path, await readFile(kept), { flush: true })
  } catch (error) {
    // The old text is gone by now, and for a second copy of the new one there is no room.
    if (!isDiskFull(error)) throw error
    await rename(kept, path)
  }
}

/** Ends what a kill has interrupted. */
export async function finishSaving(vault: string): Promise<void> {
  for (const name of await readdir(vault)) {
    if (!name.startsWith(beginning)) continue
    const folder = join(vault, name)
    for (const file of await readdir(folder, { recursive: true, withFileTypes: true })) {
      // A hidden one is itself only half there.
      if (!file.isFile() || isSkipped(file.name)) continue
      const kept = join(file.parentPath, file.name)
      const path = join(vault, relative(folder, kept))
      if (!(await isUnfinished(kept, path))) continue
      await mkdir(dirname(path), { recursive: true })
      await put(kept, path)
    }
    await rm(folder, { recursive: true, force: true })
  }
}

/** Not when somebody has written another text since. */
async function isUnfinished(kept: string, path: string): Promise<boolean> {
  const [saved, note] = await Promise.all([stat(kept), stat(path).catch(() => undefined)])
  if (!note || note.mtimeMs <= saved.mtimeMs) return true
  const [whole, part] = await Promise.all([readFile(kept), readFile(path)])
  return part.equals(whole.subarray(0, part.length))
}
