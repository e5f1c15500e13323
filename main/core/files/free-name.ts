import { lstatSync } from "node:fs"

const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined

/**
 * Returns the first unused path: the path itself, or with ".2", ".3" and so on. With `endings`, it has to be unused
 * with each of these extensions.
 */
export const freeName = (path: string, endings?: readonly string[]): string => lookForName(path, endings).free

/** Also returns the used path before that one, if there is any. */
export function lookForName(path: string, endings: readonly string[] = [""]) {
  let latest: string | undefined
  let free = path
  for (let number = 2; endings.some(ending => exists(free + ending)); number++) {
    latest = free
    free = `${path}.${number}`
  }
  return { free, latest }
}
