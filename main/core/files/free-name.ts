import { lstatSync } from "node:fs"

const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined

/** The path itself, or with ".2", ".3" … : the first under which nothing lies, with none of the endings either. */
export const freeName = (path: string, endings?: readonly string[]): string => lookForName(path, endings).free

/** Also the name before it, which was taken last. */
export function lookForName(path: string, endings: readonly string[] = [""]) {
  let latest: string | undefined
  let free = path
  for (let number = 2; endings.some(ending => exists(free + ending)); number++) {
    latest = free
    free = `${path}.${number}`
  }
  return { free, latest }
}
