import { existsSync, readdirSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path"
import { fileURLToPath } from "node:url"
import { realTarget } from "../core/files/real-path.ts"

/** Returns the file that a model means by a path. */
export const resolvePath = (path: string, cwd: string) => matchUnicodeVariant(namedPath(path, cwd))

/**
 * Resolves a path as a model writes it: absolute, with `~/`, as a URL, in quotes, or relative to the session's folder.
 * Doesn't access the disk.
 */
export function namedPath(path: string, cwd: string): string {
  const plain = path.trim().replace(/^(["'`])((?:(?!\1).)+)\1$/s, "$2")
  return resolve(cwd, fromFileUrl(plain).replace(/^~(?=$|[/\\])/, homedir()))
}

function fromFileUrl(path: string): string {
  try {
    return /^file:\/\/\//i.test(path) ? fileURLToPath(path) : path
  } catch {
    return path
  }
}

/**
 * Corrects Unicode variants in a path. A Mac writes an "ü" in names as two characters, and a narrow space before "AM".
 * Nobody can see that, and a model writes the usual ones. If several names look the same, none is chosen.
 */
export function matchUnicodeVariant(path: string): string {
  const parent = dirname(path)
  if (parent === path || existsSync(path)) return path
  const folder = matchUnicodeVariant(parent)
  const name = basename(path)
  // Only spaces and characters beyond ASCII have such variants, and reading a large folder takes time.
  const entries = /^[!-~]*$/.test(name) ? [] : namesIn(folder)
  const [found = name, ...others] = entries.filter(entry => normalizeName(entry) === normalizeName(name))
  return join(folder, others.length ? name : found)
}

const normalizeName = (name: string) => name.normalize("NFC").replace(/[\u00a0\u202f]/g, " ")

/** Returns [] for a folder that is missing or can't be read. */
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

/** Whether a path is the folder or below it, with all links followed. */
export const isRealPathInside = (path: string, folder: string) =>
  isPathInside(realTarget(path), realTarget(folder))

/** Whether a path is the folder or below it. Compares only the texts, so links aren't followed. */
export function isPathInside(path: string, folder: string): boolean {
  const relativePath = relative(folder, path)
  return relativePath !== ".." && !relativePath.startsWith(`..${sep}`) && !isAbsolute(relativePath)
}

/** Returns `folder` or the closest one above it that has an entry with this name. */
export function closestWith(name: string, folder: string): string | undefined {
  if (existsSync(join(folder, name))) return folder
  const parent = dirname(folder)
  return parent === folder ? undefined : closestWith(name, parent)
}
