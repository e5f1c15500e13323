import { readlinkSync, realpathSync } from "node:fs"
import { basename, dirname, join, resolve } from "node:path"

/** Resolves all links in a path, even if the file itself doesn't exist yet. */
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

/** Also returns the target of a link to a missing file: a write would follow that link as well. */
function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}
