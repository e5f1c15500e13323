import { existsSync, mkdirSync, realpathSync, renameSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"

/**
 * By renaming, so that a killed process leaves either the old file or the new one. Only its owner can read it, and
 * a link stays a link.
 */
export function replaceFile(path: string, text: string): void {
  const file = existsSync(path) ? realpathSync(path) : path
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  const temporary = `${file}.tmp`
  writeFileSync(temporary, text, { mode: 0o600, flush: true })
  renameSync(temporary, file)
}
