import { createHash } from "node:crypto"
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { log } from "../log.ts"
import { statePath } from "../paths.ts"
import { replaceFile } from "./write-file-atomic.ts"

/** What the next start has to know when the program is ended in the middle of something: a small file for each. */
export function persistentRecords<T extends object>(name: string) {
  const folder = (...file: string[]) => statePath("state", name, ...file)
  /** Some ids come from outside, and are no names for files. */
  const fileOf = (id: string) => folder(`${createHash("sha256").update(id).digest("hex")}.json`)
  return {
    keep: (id: string, record: T) => void replaceFile(fileOf(id), JSON.stringify(record), { mode: 0o600 }),
    drop: (id: string) => rmSync(fileOf(id), { force: true }),
    all(): T[] {
      mkdirSync(folder(), { recursive: true, mode: 0o700 })
      return readdirSync(folder()).flatMap(file => {
        // The rest of a writing that was cut.
        if (!file.endsWith(".json")) return []
        try {
          return JSON.parse(readFileSync(folder(file), "utf8")) as T
        } catch (error) {
          log.error(`${folder(file)} cannot be read: ${(error as Error).message}`)
          return []
        }
      })
    },
  }
}
