import { readlinkSync, realpathSync } from "node:fs"
import { basename, dirname, join, resolve } from "node:path"

/** Resolves all links in a path, even if the file itself doesn't exist yet. */
export const realTarget = (path: string): string => follow(path, 40)

/** Follows as many links as Linux does: one to `missing/../itself` leads to itself for ever. */
function follow(path: string, maxLinks: number): string {
  try {
    return realpathSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT" || dirname(path) === path) throw error
  }
  const parent = follow(dirname(path), maxLinks)
  const link = linkAt(join(parent, basename(path)))
  if (link === undefined) return join(parent, basename(path))
  if (!maxLinks) throw new Error(`ELOOP: too many symbolic links, ${path}`)
  return follow(resolve(parent, link), maxLinks - 1)
}

/** Returns the target of a link, even if that is missing: a write would follow the link as well. */
function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}
