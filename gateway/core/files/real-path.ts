import { readlinkSync, realpathSync } from "node:fs"
import { basename, dirname, join, resolve } from "node:path"

/** Where a path leads once all links are followed, also when the file itself does not exist yet. */
export function realTarget(path: string): string {
  try {
    return realpathSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT" || dirname(path) === path) throw error
  }
  const parent = realTarget(dirname(path))
  const link = linkAt(join(parent, basename(path)))
  return link === undefined ? join(parent, basename(path)) : realTarget(resolve(parent, link))
}

/** A link to a file that does not exist yet would be followed by a write all the same. */
function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}
