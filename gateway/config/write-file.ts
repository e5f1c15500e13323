import { chmodSync, existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import { realTarget } from "./real-target.ts"
import { copyAccessList, mayAddTo, overwrite, takePlace } from "./take-place.ts"
import { underWriteLock } from "./write-lock.ts"

type Options = {
  /** As the system gives it to any new file when absent. */
  mode?: number
  /** Asked at the last moment; when it says no the old file stays, and the answer is false. */
  mayReplace?: () => boolean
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
    if (!mayReplace()) return false
    overwrite(target, content)
    return true
  }
  const temporary = `${target}.${process.pid}.tmp`
  // What lies there may be a link, which would lead the text elsewhere: only a new file will do.
  rmSync(temporary, { force: true })
  try {
    writeFileSync(temporary, content, { flag: "wx", mode, flush: true })
    copyAccessList(target, temporary)
    if (mode !== undefined) chmodSync(temporary, mode)
    const exchange = () => {
      if (!mayReplace()) return false
      takePlace(temporary, target)
      return true
    }
    return isShared ? underWriteLock(exchange) : exchange()
  } catch (error) {
    // The temporary file says nothing to anybody, and a full disk names no file at all.
    throw Object.assign(error as Error, { path: target })
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** For this program's own files: they hold keys and chats, and nobody else has to read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
