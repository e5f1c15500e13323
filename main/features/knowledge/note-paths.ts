import { statSync } from "node:fs"
import { join, resolve } from "node:path"
import { cloudRoot, localRoot } from "../../../common/knowledge-notes.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { failure } from "./failure.ts"

export interface NotePaths {
  /** The path as the page knows it. It begins with the local root's name. */
  relPath: string
  absPath: string
}

/** The application neither reads nor writes longer notes. */
export const maxNoteBytes = 2 * 1024 * 1024

const maxNameLength = 100
/** Bytes. File systems allow names of 255, and an extension or a number may be appended. */
const maxNameBytes = 235

/** Returns one part of a path, without characters that some systems refuse in names. */
function cleanName(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: those are refused too.
  const allowed = text.replace(/[<>:"|?*\u0000-\u001f]/g, "").replace(/[\\/]+/g, " ")
  let name = allowed.trim().slice(0, maxNameLength)
  while (!name.isWellFormed() || Buffer.byteLength(name) > maxNameBytes) name = name.slice(0, -1)
  return name || "untitled"
}

export const isNoteName = (name: string): boolean => /\.md$/i.test(name)

export function noteFileName(text: string): string {
  const [ending = ".md"] = /\.md$/i.exec(text.trim()) ?? []
  return cleanName(text.trim().replace(/\.md$/i, "")) + ending
}

/** Returns the paths of a note. `path` is the page's path of it, with or without the local root. */
export function locateNote(vault: string, path: unknown): NotePaths {
  const text = typeof path === "string" ? path.trim() : ""
  if (!text) throw failure("invalidPath")
  const listed = findListed(vault, text)
  if (listed) return listed

  const names = text.replaceAll("\\", "/").replace(/^\/+/, "").split("/")
  const file = noteFileName(names.pop()!)
  const folders = names.map(cleanName)
  if (folders[0] === localRoot) folders.shift()
  if (folders[0] === cloudRoot) throw failure("cloudKnowledgeUnsupported")
  const absPath = resolve(vault, ...folders, file)
  if (!isPathInside(absPath, vault)) throw failure("outsideVault")
  return { relPath: [localRoot, ...folders, file].join("/"), absPath }
}

/**
 * Finds a file by exactly the path that the page lists. The user may have given it a name that `locateNote` would
 * change.
 */
function findListed(vault: string, relPath: string): NotePaths | undefined {
  if (!relPath.startsWith(`${localRoot}/`) || !isNoteName(relPath) || relPath.includes("\0")) return undefined
  const absPath = join(vault, relPath.slice(localRoot.length))
  const isListed = isPathInside(absPath, vault) && statSync(absPath, { throwIfNoEntry: false })?.isFile()
  return isListed ? { relPath, absPath } : undefined
}
