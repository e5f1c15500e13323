import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path"
import { realTarget } from "../config/real-target.ts"

/** A path as a model writes it: absolute, with `~/`, or relative to the session's folder. */
export function resolvePath(path: string, cwd: string): string {
  return resolve(cwd, path.trim().replace(/^~(?=$|[/\\])/, homedir()))
}

export function isInside(folder: string, path: string): boolean {
  const way = relative(realTarget(folder), realTarget(path))
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** This folder or the closest one above it that has an entry of this name. */
export function closestWith(name: string, folder: string): string | undefined {
  if (existsSync(join(folder, name))) return folder
  const parent = dirname(folder)
  return parent === folder ? undefined : closestWith(name, parent)
}
