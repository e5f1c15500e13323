import { statSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, resolve } from "node:path"

export function kindOf(path: string): "file" | "folder" | undefined {
  try {
    return statSync(path).isDirectory() ? "folder" : "file"
  } catch {
    return undefined
  }
}

/** Resolves a path as the user may type it, also one that begins with "~". */
export function absolutePath(text: string, folder: string): string {
  return resolve(folder, text.replace(/^~(?=$|\/)/, homedir()))
}

/** Returns the folder in which a dialog starts, and the proposed file name. A file to be saved may not exist yet. */
export function startingPoint(defaultPath: string, usualFolder: string): { folder: string; name: string } {
  const path = absolutePath(defaultPath, usualFolder)
  if (kindOf(path) === "folder") return { folder: path, name: "" }
  const folder = dirname(path)
  return { folder: kindOf(folder) === "folder" ? folder : usualFolder, name: basename(path) }
}

/**
 * Adds the first extension of the selected filter to a name that has none. An extension has a letter, and no
 * whitespace: not "v1.2" or "Mr. Smith". A dot at the end asks for no extension, one at the beginning hides the file.
 */
export function withExtension(path: string, extensions: string[]): string {
  const [extension = "*"] = extensions
  return extension === "*" || /[^/]\.(\w*[a-z]\w*)?$/i.test(path) ? path : `${path}.${extension}`
}
