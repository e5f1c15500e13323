import { execFile } from "node:child_process"
import { rm } from "node:fs/promises"
import { promisify } from "node:util"

/** The user can take the file back from the desktop's trash. Where there is none, it is gone. */
export async function moveToTrash(path: string): Promise<void> {
  try {
    await promisify(execFile)("gio", ["trash", "--", path])
  } catch {
    await rm(path)
  }
}
