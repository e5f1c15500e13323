import { execFile } from "node:child_process"
import { randomUUID } from "node:crypto"
import { copyFile, mkdir, rm, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { extname, isAbsolute, join } from "node:path"
import { pathToFileURL } from "node:url"
import { promisify } from "node:util"

/** The user can take the file back from the desktop's trash. */
export async function moveToTrash(path: string): Promise<void> {
  try {
    await promisify(execFile)("gio", ["trash", "--", path])
  } catch {
    // Other disks often have no trash that the user may write to, and nobody is asked before a note is deleted.
    await copyToHomeTrash(path)
    await rm(path)
  }
}

/** As all desktops have it. They show the name and the place that the file had. */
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
