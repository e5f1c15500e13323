import { closeSync, fchmodSync, lstatSync, mkdirSync, openSync, rmSync, writeFileSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import {
  canCreateFilesIn,
  copyAccessList,
  inSameFolder,
  overwrite,
  replacePreservingOwner,
} from "./preserve-ownership.ts"
import { realTarget } from "./real-path.ts"
import { underWriteLock } from "./write-lock.ts"

type Options = {
  /** As the system gives it to any new file when absent. */
  mode?: number
  /**
   * Asked at the last moment; when it says no the old file stays, and the answer is false. Gets the file that is meant:
   * in a shared folder `path` can lead to another one by then.
   */
  mayReplace?: (target: string) => boolean
  /** The application writes this file too: no other writer comes between the question and the exchange. */
  isShared?: boolean
}

/**
 * Replaces a file as a whole: readers see the old content or the new one, and a full disk or a power cut leaves the
 * old one. A link stays a link: what it leads to is written.
 */
export function replaceFile(path: string, content: string | Buffer, options: Options = {}): boolean {
  const target = realTarget(path)
  mkdirSync(dirname(target), { recursive: true })
  try {
    return inSameFolder(dirname(target), folder => replace(join(folder, basename(target)), content, options))
  } catch (error) {
    // The temporary file says nothing to anybody, and a full disk names no file at all.
    throw Object.assign(error as Error, { path: target })
  }
}

function replace(target: string, content: string | Buffer, options: Options): boolean {
  const { mayReplace = () => true, isShared } = options
  // Without the right to run as its owner: a colleague's program would run as the user until it has its place.
  const mode = options.mode === undefined ? undefined : options.mode & 0o777
  const old = lstatSync(target, { throwIfNoEntry: false })
  if (old && !canCreateFilesIn(dirname(target))) {
    if (!mayReplace(target)) return false
    overwrite(target, content, old)
    return true
  }
  const temporary = `${target}.${process.pid}.tmp`
  // What lies there may be a link, which would lead the text elsewhere: only a new file will do.
  rmSync(temporary, { force: true })
  let file: number | undefined
  try {
    file = openSync(temporary, "wx", mode)
    const made = { path: temporary, file, content }
    writeFileSync(file, content, { flush: true })
    copyAccessList(target, made)
    if (mode !== undefined) fchmodSync(file, mode)
    const exchange = () => {
      if (!mayReplace(target)) return false
      replacePreservingOwner(made, target)
      return true
    }
    return isShared ? underWriteLock(exchange) : exchange()
  } finally {
    if (file !== undefined) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

/** For this program's own files: they hold keys and chats, and nobody else has to read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
