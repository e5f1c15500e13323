import { execFile } from "node:child_process"
import { copyFile, mkdtemp, rm } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, join } from "node:path"
import { promisify } from "node:util"

/** The user can take the file back from the desktop's trash. Where there is none, it is gone. */
export async function moveToTrash(path: string): Promise<void> {
  try {
    await trash(path)
  } catch {
    await trashCopy(path).catch(() => {})
    await rm(path)
  }
}

const trash = (path: string) => promisify(execFile)("gio", ["trash", "--", path])

/** Other disks often have no trash that the user may write to, and nobody is asked before a note is deleted. */
async function trashCopy(path: string): Promise<void> {
  const folder = await mkdtemp(join(homedir(), ".tessro-trash-"))
  try {
    const copy = join(folder, basename(path))
    await copyFile(path, copy)
    await trash(copy)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
