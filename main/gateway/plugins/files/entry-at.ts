import { lstatSync, type Stats } from "node:fs"
import { toLongPath } from "./long-path.ts"

/** What stands at a path, if anything. A link counts itself, also when it leads nowhere. */
export const entryAt = (path: string): Stats | undefined =>
  lstatSync(toLongPath(path), { throwIfNoEntry: false })
