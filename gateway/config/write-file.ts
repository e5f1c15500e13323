import {
  chmodSync,
  chownSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { dirname } from "node:path"
import { realTarget } from "./real-target.ts"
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
  const temporary = `${target}.${process.pid}.tmp`
  // What lies there may be a link, which would lead the text elsewhere: only a new file will do.
  rmSync(temporary, { force: true })
  try {
    writeFileSync(temporary, content, { flag: "wx", mode, flush: true })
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

/**
 * In a team's folder a colleague could no longer write their own file once another one has its place. So the new one is
 * given to whom the old one belongs, or else the old one gets its text.
 */
function takePlace(temporary: string, target: string) {
  const old = statSync(target, { throwIfNoEntry: false })
  const made = statSync(temporary)
  try {
    if (old && (old.uid !== made.uid || old.gid !== made.gid)) chownSync(temporary, old.uid, old.gid)
  } catch {
    try {
      writeFileSync(target, readFileSync(temporary), { flush: true })
      return
    } catch {
      // The old text may be gone by now, as on a full disk.
    }
  }
  renameSync(temporary, target)
}

/** For this program's own files: they hold keys and chats, and nobody else has to read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace, isShared: true })
