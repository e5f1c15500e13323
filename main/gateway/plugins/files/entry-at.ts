import { lstatSync, type Stats } from "node:fs"
import { toLongPath } from "./long-path.ts"

/** Returns what is at a path, or undefined. Doesn't follow links, so a broken one is found, too. */
export const entryAt = (path: string): Stats | undefined =>
  lstatSync(toLongPath(path), { throwIfNoEntry: false })
