import { execFile } from "node:child_process"
import { randomUUID } from "node:crypto"
import { copyFile, mkdir, rm, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { extname, isAbsolute, join } from "node:path"
import { pathToFileURL } from "node:url"
import { promisify } from "node:util"

/** Moves a file to the desktop's trash, from where the user can restore it. */
export async function moveToTrash(path: string): Promise<void> {
  try {
    await promisify(execFile)("gio", ["trash", "--", path])
  } catch {
    // Other disks often have no trash that the user may write to. The file must still be recoverable, since notes are
    // deleted without a confirmation.
    await copyToHomeTrash(path)
    await rm(path)
  }
}

/**
 * Copies a file to the trash in the home folder, whose format is the same on all desktops. They show the file's
 * original name and folder.
 */
async function copyToHomeTrash(path: string): Promise<void> {
  const data = process.env.XDG_DATA_HOME ?? ""
  const trash = join(isAbsolute(data) ? data : join(homedir(), ".local/share"), "Trash")
  const name = randomUUID() + extname(path)
  const [file, info] = [join(trash, "files", name), join(trash, "info", `${name}.trashinfo`)]
  const deleted = new Date().toLocaleString("sv").replace(" ", "T")
  const origin = pathToFileURL(path).pathname
  for (const folder of ["files", "info"]) await mkdir(join(trash, folder), { recursive: true, mode: 0o700 })
  try {
    await writeFile(info, `[Trash Info]\nPath=${origin}\nDeletionDate=${deleted}\n`)
    await copyFile(path, file)
  } catch (error) {
    await Promise.all([file, info].map(half => rm(half, { force: true })))
    throw error
  }
}
