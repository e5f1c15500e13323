import { isAbsolute, relative, sep } from "node:path"

/** Whether a path is the root or below it. Both have to be real paths, since symbolic links aren't resolved here. */
export function isPathInside(path: string, root: string): boolean {
  const inside = relative(root, path)
  return inside === "" || (!isAbsolute(inside) && inside !== ".." && !inside.startsWith(`..${sep}`))
}
