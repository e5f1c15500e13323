import { statSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, extname, resolve } from "node:path"

export function kindOf(path: string): "file" | "folder" | undefined {
  try {
    return statSync(path).isDirectory() ? "folder" : "file"
  } catch {
    return undefined
  }
}

/** As the user may type it. */
export function absolutePath(text: string, folder: string): string {
  return resolve(folder, text.replace(/^~(?=$|\/)/, homedir()))
}

/** The folder to begin in, and the file in it that was proposed. One that doesn't exist may be meant for saving. */
export function startingPoint(defaultPath: string, usualFolder: string): { folder: string; name: string } {
  const path = absolutePath(defaultPath, usualFolder)
  if (kindOf(path) === "folder") return { folder: path, name: "" }
  const folder = dirname(path)
  return { folder: kindOf(folder) === "folder" ? folder : usualFolder, name: basename(path) }
}

/** A name without an ending gets that of the chosen kind of file. */
export function withExtension(path: string, extensions: string[]): string {
  const [extension = "*"] = extensions
  return extension === "*" || extname(path) ? path : `${path}.${extension}`
}
