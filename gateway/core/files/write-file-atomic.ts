import { closeSync, existsSync, fchmodSync, mkdirSync, openSync, rmSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import { copyAccessList, mayAddTo, overwrite, takePlace } from "./preserve-ownership.ts"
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
  const { mode, mayReplace = () => true, isShared } = options
  const target = realTarget(path)
  mkdirSync(dirname(target), { recursive: true })
  if (existsSync(target) && !mayAddTo(dirname(target))) {
    if (!mayReplace(target)) return false
    overwrite(target, content)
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
      takePlace(made, target)
      return true
    }
    return isShared ? underWriteLock(exchange) : exchange()
  } catch (error) {
    // The temporary file says nothing to anybody, and a full disk names no file at all.
    throw Object.assign(error as Error, { path: target })
  } finally {
    if (file !== undefined) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

/** For this program's own files: they hold keys and chats, and nobody else has to read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
