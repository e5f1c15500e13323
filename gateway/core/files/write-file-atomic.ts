import { closeSync, existsSync, fchmodSync, mkdirSync, openSync, rmSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import { copyAccessList, mayAddTo, overwrite, takePlace } from "./preserve-ownership.ts"
import { realTarget } from "./real-path.ts"
import { underWriteLock } from "./write-lock.ts"

type Options = {
  /** If missing, the system's default for new files. */
  mode?: number
  /**
   * Called right before the file is replaced. If it returns false, the old file stays, and the result is false. Gets
   * the resolved path, since in a shared folder, `path` can lead to another file by then.
   */
  mayReplace?: (target: string) => boolean
  /**
   * Set if the application writes this file, too. No other write can then come between `mayReplace` and the
   * replacement.
   */
  isShared?: boolean
}

/**
 * Replaces a file atomically: readers see the old content or the new one, and a full disk or a power cut leaves the old
 * one. If the path is a link, its target is replaced.
 */
export function replaceFile(path: string, content: string | Buffer, options: Options = {}): boolean {
  const { mode, mayReplace = () => true, isShared } = options
  const target = realTarget(path)
  mkdirSync(dirname(target), { recursive: true })
  if (existsSync(target) && !mayAddTo(dirname(target))) {
    if (!mayReplace(target)) return false
    overwrite(target, content)
    return true
  }
  const temporary = `${target}.${process.pid}.tmp`
  // Something else may be there, such as a link that would lead the text elsewhere. The temporary file must be new.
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
      takePlace(made, target)
      return true
    }
    return isShared ? underWriteLock(exchange) : exchange()
  } catch (error) {
    // The user doesn't know the temporary file, and the error of a full disk has no path at all.
    throw Object.assign(error as Error, { path: target })
  } finally {
    if (file !== undefined) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

/** For the gateway's own files: they contain API keys and chats, so only their owner can read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
