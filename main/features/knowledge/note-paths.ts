import { statSync } from "node:fs"
import { join, resolve } from "node:path"
import { cloudRoot, localRoot } from "../../../common/knowledge-notes.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { failure } from "./failure.ts"

export interface Place {
  /** With the local root's name in front, as the page knows it. */
  relPath: string
  absPath: string
}

const longestName = 100
/** Systems take 255, and an ending or a number may come behind it. */
const mostBytes = 235

/** One name of a path, without what some systems refuse in names. */
function cleanName(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: those are refused too.
  const allowed = text.replace(/[<>:"|?*\u0000-\u001f]/g, "").replace(/[\\/]+/g, " ")
  let name = allowed.trim().slice(0, longestName)
  while (!name.isWellFormed() || Buffer.byteLength(name) > mostBytes) name = name.slice(0, -1)
  return name || "untitled"
}

export const isNoteName = (name: string): boolean => /\.md$/i.test(name)

export function noteFileName(text: string): string {
  const [ending = ".md"] = /\.md$/i.exec(text.trim()) ?? []
  return cleanName(text.trim().replace(/\.md$/i, "")) + ending
}

/** Where a note lies that the page names, with or without the local root in front. */
export function locateNote(vault: string, path: unknown): Place {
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

/** A file of the user's may have a name that no note would get from here. It is opened as it is listed. */
function findListed(vault: string, relPath: string): Place | undefined {
  if (!relPath.startsWith(`${localRoot}/`) || !isNoteName(relPath) || relPath.includes("\0")) return undefined
  const absPath = join(vault, relPath.slice(localRoot.length))
  const isListed = isPathInside(absPath, vault) && statSync(absPath, { throwIfNoEntry: false })?.isFile()
  return isListed ? { relPath, absPath } : undefined
}
