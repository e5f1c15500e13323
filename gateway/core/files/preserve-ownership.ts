import { spawnSync } from "node:child_process"
import {
  accessSync,
  closeSync,
  constants,
  fchownSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readFileSync,
  readlinkSync,
  renameSync,
  statSync,
  writeSync,
} from "node:fs"

/**
 * A new file. It is kept open, since in a shared folder, a colleague can replace its path by a link to one of the
 * user's own files (a symlink attack).
 */
export type NewFile = { path: string; file: number; content: string | Buffer }

/**
 * Replaces an old file by a new one, and keeps its owner and group: in a shared folder, colleagues could otherwise no
 * longer write to their own files. If the new file can't be given to the old one's owner, its content is written into
 * the old file.
 */
export function takePlace({ path, file, content }: NewFile, target: string) {
  const old = statSync(target, { throwIfNoEntry: false })
  const made = fstatSync(file)
  // Without rights, the group doesn't matter: a private file can have any, as after a backup from another computer.
  const isForGroup = (made.mode & 0o070) !== 0
  try {
    if (old && (old.uid !== made.uid || (isForGroup && old.gid !== made.gid)))
      fchownSync(file, old.uid, old.gid)
  } catch {
    try {
      overwrite(target, content)
      return
    } catch {
      // The old file can't be written either, such as one that this program created under sudo, or the disk is full.
    }
  }
  renameSync(path, target)
}

/** Writes into an existing file. If the disk is full, restores the old content. */
export function overwrite(target: string, content: string | Buffer) {
  // Opened without the flag to create it: in a folder like /tmp, the system refuses that for a colleague's file.
  const file = openSync(target, "r+")
  try {
    if (process.platform === "linux" && readlinkSync(`/proc/self/fd/${file}`) !== target)
      throw new Error(`${target} has just been replaced by somebody else`)
    const old = readFileSync(file)
    try {
      put(file, typeof content === "string" ? Buffer.from(content) : content)
    } catch (error) {
      put(file, old)
      throw error
    }
  } finally {
    closeSync(file)
  }
}

function put(file: number, text: Buffer) {
  for (let place = 0; place < text.length; ) place += writeSync(file, text, place, text.length - place, place)
  // Truncated only now, so that the file is never empty.
  ftruncateSync(file, text.length)
  fsyncSync(file)
}

/** Whether this user can add files to a folder. That isn't true for everybody who can change a file in it. */
export function mayAddTo(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/**
 * Copies the access control list of a file (`setfacl`), which gives rights to individual users. Node can't read it, but
 * with such a list, the group seems to have more rights than all others.
 */
export function copyAccessList(from: string, { file }: NewFile) {
  const mode = statSync(from, { throwIfNoEntry: false })?.mode ?? 0
  if ((mode >> 3) & ~mode & 0o7)
    spawnSync("cp", ["--attributes-only", "--preserve=mode", from, "/dev/fd/3"], {
      stdio: ["ignore", "ignore", "ignore", file],
    })
}
