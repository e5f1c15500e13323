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

/** Returns the target of a link, even if that is missing: a write would follow the link as well. */
function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}
