import { readFileSync, statSync } from "node:fs"
import { quarantineFile } from "../files/quarantine-file.ts"
import { writeFileAtomicSync } from "../files/write-file-atomic.ts"
import { parseJson, parseJsonObject } from "../parse-json.ts"

/** An object that is stored in a file of its own. Nothing else writes that file while the application runs. */
export interface JsonStore<T extends object> {
  /** Returns a new copy. Throws if the file exists but can't be read. */
  read(): Partial<T>
  /** Returns once the object is on disk. Throws, and leaves the file alone, if that exists but couldn't be read. */
  write(values: Partial<T>): void
}

/** Opens a store. `onCorrupt` gets the new path of a corrupt file, which is renamed. */
export function openJsonStore<T extends object>(
  path: string,
  onCorrupt?: (quarantinePath: string) => void,
): JsonStore<T> {
  let text: string | undefined

  function read(): Partial<T> {
    text ??= load(path, onCorrupt)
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

function load(path: string, onCorrupt?: (quarantinePath: string) => void): string {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found) return "{}"
  const text = found.isDirectory() ? "" : readFileSync(path, "utf8")
  if (parseJsonObject(text)) return text
  const quarantinePath = quarantineFile(path)
  onCorrupt?.(quarantinePath)
  return "{}"
}
