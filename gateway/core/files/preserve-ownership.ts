import { spawnSync } from "node:child_process"
import {
  accessSync,
  closeSync,
  constants,
  fchownSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  lstatSync,
  openSync,
  readFileSync,
  renameSync,
  type Stats,
  writeSync,
} from "node:fs"
import { basename, dirname } from "node:path"

/**
 * A new file that is to replace another one. `file` is its descriptor: in a shared folder, a colleague can replace the
 * path with a link to one of this user's own files (a race).
 */
export type NewFile = { path: string; file: number; content: string | Buffer }

/**
 * Renames a new file over an old one, and keeps the old one's owner and group: in a shared folder, a colleague could
 * otherwise no longer write to their own file. If this user can't set them, the old file is overwritten in place. If
 * that fails as well, the new file replaces it and belongs to this user.
 */
export function replacePreservingOwner({ path, file, content }: NewFile, target: string) {
  const old = lstatSync(target, { throwIfNoEntry: false })
  const newStats = fstatSync(file)
  // A private file can have any group, for instance after a restored backup from another computer. It is replaced
  // atomically all the same.
  const isForGroup = (newStats.mode & 0o070) !== 0
  if (old && (old.uid !== newStats.uid || (isForGroup && old.gid !== newStats.gid))) {
    try {
      fchownSync(file, old.uid, old.gid)
    } catch {
      try {
        overwrite(target, content, old)
        return
      } catch {
        // The disk is full, or this user can't write to the old file, for instance since the gateway created it with
        // sudo.
      }
    }
  }
  renameSync(path, target)
}

/**
 * Overwrites a file in place, and restores its content if that fails, as on a full disk. Throws if the file is no
 * longer the one that `old` describes.
 */
export function overwrite(target: string, content: string | Buffer, old: Stats) {
  // "r+" doesn't create files: in a folder like /tmp, Linux refuses to open a colleague's file with the flag for that.
  const file = openSync(target, "r+")
  try {
    const { dev, ino } = fstatSync(file)
    if (dev !== old.dev || ino !== old.ino)
      throw new Error(`${target} has just been replaced by somebody else`)
    const before = readFileSync(file)
    try {
      writeContent(file, typeof content === "string" ? Buffer.from(content) : content)
    } catch (error) {
      writeContent(file, before)
      throw error
    }
  } finally {
    closeSync(file)
  }
}

function writeContent(file: number, text: Buffer) {
  for (let place = 0; place < text.length; ) place += writeSync(file, text, place, text.length - place, place)
  // Truncated only after the write, so that the file is never empty.
  ftruncateSync(file, text.length)
  fsyncSync(file)
}

/** Whether this user can create files in a folder. Permission to write to a file there doesn't include that. */
export function canCreateFilesIn(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/**
 * Copies a file's access control list (`setfacl`), which gives permissions to single colleagues, and which Node can't
 * read. In the mode of a file that has one, the group seems to have more permissions than all others, so `cp` is only
 * started then.
 */
export function copyAccessList(from: string, { file }: NewFile) {
  const mode = lstatSync(from, { throwIfNoEntry: false })?.mode ?? 0
  if ((mode >> 3) & ~mode & 0o7)
    spawnSync("cp", ["--attributes-only", "--preserve=mode", `./${basename(from)}`, "/dev/fd/3"], {
      cwd: dirname(from),
      // Without the user's LD_LIBRARY_PATH: an empty entry there stands for this folder, which others may have filled.
      env: { PATH: `/bin:/usr/bin:${process.env.PATH}` },
      stdio: ["ignore", "ignore", "ignore", file],
      // A colleague can put a pipe in the file's place, and `cp` would wait for it.
      timeout: 1000,
    })
}
