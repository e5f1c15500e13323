import { readFileSync, statSync } from "node:fs"
import { setAside } from "../files/quarantine-file.ts"
import { writeFileAtomicSync } from "../files/write-file-atomic.ts"
import { parseJson, parseJsonObject } from "../parse-json.ts"

/** One object in one file. Nobody else writes that file while the application runs. */
export interface JsonStore<T extends object> {
  /** A fresh copy. Fails when the file is there but can't be read. */
  read(): Partial<T>
  /** On the disk when it returns. Fails, and leaves the file alone, when that file couldn't be read before. */
  write(values: Partial<T>): void
}

/** `onDamage` hears where a damaged file was put. */
export function openJsonStore<T extends object>(
  path: string,
  onDamage?: (keptAs: string) => void,
): JsonStore<T> {
  let text: string | undefined

  function read(): Partial<T> {
    text ??= load(path, onDamage)
    return parseJson(text) as Partial<T>
  }

  return {
    read,
    write(values) {
      read()
      const newText = JSON.stringify(values, null, 2)
      writeFileAtomicSync(path, `${newText}\n`)
      text = newText
    },
  }
}

function load(path: string, onDamage?: (keptAs: string) => void): string {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found) return "{}"
  const text = found.isDirectory() ? "" : readFileSync(path, "utf8")
  if (parseJsonObject(text)) return text
  const keptAs = setAside(path)
  onDamage?.(keptAs)
  return "{}"
}
