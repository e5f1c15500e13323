import { isAbsolute, relative, sep } from "node:path"

/** Whether the path is the root or lies below it. Both must be real paths: links are not followed here. */
export function isPathInside(path: string, root: string): boolean {
  const inside = relative(root, path)
  return inside === "" || (!isAbsolute(inside) && inside !== ".." && !inside.startsWith(`..${sep}`))
}
