import { lstatSync } from "node:fs"

const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined

/** The path itself, or with ".2", ".3" … : the first under which nothing lies, with none of the endings either. */
export function freeName(path: string, endings: readonly string[] = [""]): string {
  let name = path
  for (let number = 2; endings.some(ending => exists(name + ending)); number++) name = `${path}.${number}`
  return name
}
