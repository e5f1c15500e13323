import { chmodSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"

/**
 * Replaces a file as a whole: readers see the old text or the new one, and a full disk leaves the old one.
 * `mayReplace` is asked at the last moment; when it says no the old file stays, and the answer is false.
 */
export function writeFileAtomic(path: string, text: string, mayReplace = () => true): boolean {
  mkdirSync(dirname(path), { recursive: true })
  const temporary = `${path}.${process.pid}.tmp`
  try {
    writeFileSync(temporary, text, { mode: 0o600 })
    chmodSync(temporary, 0o600)
    if (!mayReplace()) return false
    renameSync(temporary, path)
    return true
  } finally {
    rmSync(temporary, { force: true })
  }
}
