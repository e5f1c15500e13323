import { readlinkSync, realpathSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path"

/** A path as a model writes it: absolute, with `~/`, or relative to the session's folder. */
export function resolvePath(path: string, cwd: string): string {
  return resolve(cwd, path.trim().replace(/^~(?=$|[/\\])/, homedir()))
}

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

export function isInside(folder: string, path: string): boolean {
  const way = relative(realTarget(folder), realTarget(path))
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
