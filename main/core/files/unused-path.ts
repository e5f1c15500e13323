import { lstatSync } from "node:fs"

const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined

/**
 * Returns the first unused path: the path itself, or with ".2", ".3" and so on. With `extensions`, it has to be unused
 * with each of these extensions.
 */
export const unusedPath = (path: string, extensions?: readonly string[]): string =>
  findUnusedPath(path, extensions).free

/** Returns the unused path as `free`, and as `latest` the used path before it, if there is any. */
export function findUnusedPath(path: string, extensions: readonly string[] = [""]) {
  let latest: string | undefined
  let free = path
  for (let number = 2; extensions.some(extension => exists(free + extension)); number++) {
    latest = free
    free = `${path}.${number}`
  }
  return { free, latest }
}
