import {
  closeSync,
  fchmodSync,
  fstatSync,
  lstatSync,
  mkdirSync,
  openSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { basename, dirname, join } from "node:path"
import { inSameFolder } from "./in-same-folder.ts"
import { canCreateFilesIn, copyAccessList, overwrite, replacePreservingOwner } from "./preserve-ownership.ts"
import { realTarget } from "./real-path.ts"
import { underWriteLock } from "./write-lock.ts"

type Options = {
  /** The new file's permissions. By default those of any new file. */
  mode?: number
  /**
   * Called right before the file is replaced. If it returns false, the old file stays, and `replaceFile` returns false.
   * Gets the path of the file that will be replaced: in a shared folder, `path` can lead to another one by then.
   */
  mayReplace?: (target: string) => boolean
  /** For a file that the application writes as well. `mayReplace` and the replacement then run under the write lock. */
  isShared?: boolean
}

/**
 * Replaces a file atomically: readers see the old content or the new one, and a full disk or a power cut leaves the old
 * one. A symbolic link stays a link, and its target is replaced. If that isn't possible, as with some files of
 * colleagues in a shared folder, the file is overwritten in place.
 */
export function replaceFile(path: string, content: string | Buffer, options: Options = {}): boolean {
  const target = realTarget(path)
  mkdirSync(dirname(target), { recursive: true })
  try {
    return inSameFolder(dirname(target), folder => replace(join(folder, basename(target)), content, options))
  } catch (error) {
    // Happens only on file servers: there, a rename can't replace a file that a colleague's program keeps open.
    const { code, syscall } = error as NodeJS.ErrnoException
    if (code === "EEXIST" && syscall === "rename")
      throw new Error(`${target} was not changed: somebody else has it open.`)
    // Names the file itself: the temporary file means nothing to the user, and the error of a full disk has no path.
    throw Object.assign(error as Error, { path: target })
  }
}

/** Characters. Keeps the temporary name within the system's limit if the file's own name is long. */
const maxNamePart = 40

function replace(target: string, content: string | Buffer, options: Options): boolean {
  const { mayReplace = () => true, isShared } = options
  // Without the setuid and setgid bits: the new file belongs to this user at first, so a colleague's program would run
  // as this user (privilege escalation).
  const mode = options.mode === undefined ? undefined : options.mode & 0o777
  const old = lstatSync(target, { throwIfNoEntry: false })
  if (old && !canCreateFilesIn(dirname(target))) {
    if (!mayReplace(target)) return false
    overwrite(target, content, old)
    return true
  }
  const temporary = join(dirname(target), `${basename(target).slice(0, maxNamePart)}.${process.pid}.tmp`)
  // There may be a link that leads elsewhere (a symlink attack). Only a new file is opened ("wx").
  rmSync(temporary, { force: true })
  let file: number | undefined
  try {
    file = openSync(temporary, "wx", mode)
    const newFile = { path: temporary, file, content }
    writeFileSync(file, content, { flush: true })
    copyAccessList(target, newFile)
    if (mode !== undefined) setMode(file, mode)
    const replaceTarget = () => {
      if (!mayReplace(target)) return false
      replacePreservingOwner(newFile, target)
      return true
    }
    return isShared ? underWriteLock(replaceTarget) : replaceTarget()
  } finally {
    if (file !== undefined) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

/** Some network drives have one mode for all files, and reject any change of it, even to the same mode. */
function setMode(file: number, mode: number) {
  if ((fstatSync(file).mode & 0o7777) === mode) return
  try {
    fchmodSync(file, mode)
  } catch (error) {
    // GNOME's network folders. A file that is moved there from elsewhere can have had another mode.
    if ((error as NodeJS.ErrnoException).code !== "ENOTSUP") throw error
  }
}

/**
 * Replaces one of the gateway's own files, see `replaceFile`. Only its owner can read it, since these contain API keys
 * and chats.
 */
export const replacePrivateFile = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
