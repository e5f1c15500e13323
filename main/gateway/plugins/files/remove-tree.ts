import { readdirSync, rmdirSync, unlinkSync } from "node:fs"
import { dirname, join } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { entryAt } from "./entry-at.ts"
import { toLongPath } from "./long-path.ts"
import { resolveRealPath } from "./real-path.ts"

/** Removes a file or a whole folder. Of a link, only the link itself is removed. */
export function removeTreeSafely(path: string): void {
  removeEntry(path, "parent", () => resolveRealPath(dirname(path)))
}

/** Like `removeTreeSafely`, but a folder has to be inside `root`. */
function removeTreeWithin(path: string, root: string): void {
  removeEntry(path, "root", () => root)
}

function removeEntry(path: string, rootName: string, findRoot: () => string): void {
  const entry = entryAt(path)
  if (!entry) return
  if (!entry.isDirectory()) {
    removeFile(path, entry.isSymbolicLink())
    return
  }
  const real = resolveRealPath(path)
  if (!isPathInside(real, findRoot())) {
    throw new Error(`Refusing to recursively delete directory outside ${rootName}: ${path} -> ${real}`)
  }
  for (const name of readdirSync(toLongPath(path))) removeTreeWithin(join(path, name), real)
  rmdirSync(toLongPath(path))
}

function removeFile(path: string, isLink: boolean): void {
  try {
    unlinkSync(toLongPath(path))
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException
    if (code === "ENOENT") return
    // Windows distinguishes links to folders from links to files.
    const isFolderLink = isLink && process.platform === "win32" && ["EPERM", "EISDIR"].includes(code)
    if (!isFolderLink) throw error
    rmdirSync(toLongPath(path))
  }
}
