import { chmodSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"

type Options = {
  /** As the system gives it to any new file when absent. */
  mode?: number
  /** Asked at the last moment; when it says no the old file stays, and the answer is false. */
  mayReplace?: () => boolean
}

/** Replaces a file as a whole: readers see the old content or the new one, and a full disk leaves the old one. */
export function replaceFile(path: string, content: string | Buffer, options: Options = {}): boolean {
  const { mode, mayReplace = () => true } = options
  mkdirSync(dirname(path), { recursive: true })
  const temporary = `${path}.${process.pid}.tmp`
  try {
    writeFileSync(temporary, content, { mode })
    if (mode !== undefined) chmodSync(temporary, mode)
    if (!mayReplace()) return false
    renameSync(temporary, path)
    return true
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** For this program's own files: they hold keys and chats, and nobody else has to read them. */
export const writeFileAtomic = (path: string, text: string, mayReplace?: () => boolean) =>
  replaceFile(path, text, { mode: 0o600, mayReplace })
