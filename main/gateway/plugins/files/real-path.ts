import { realpathSync } from "node:fs"
import { resolve } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { toLongPath } from "./long-path.ts"

export function resolveRealPath(path: string): string {
  const real = process.platform === "win32" ? realpathSync.native : realpathSync
  return real(toLongPath(path))
}

/** Returns a key that is the same for two paths if they lead to the same place. */
export function canonicalPathKey(path: string): string {
  let real: string
  try {
    real = resolveRealPath(path)
  } catch {
    real = resolve(path)
  }
  if (process.platform !== "win32") return real
  return real
    .replace(/^\\\\\?\\UNC\\/, "\\\\")
    .replace(/^\\\\\?\\/, "")
    .toLowerCase()
}

/**
 * Whether a path is inside a folder. The folder itself doesn't count. Here the folder comes first, unlike in
 * `isPathInside`.
 */
export const isStrictlyInside = (root: string, path: string) =>
  resolve(root) !== resolve(path) && isPathInside(path, root)
