import { createHash } from "node:crypto"
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { log } from "../log.ts"
import { statePath } from "../paths.ts"
import { replaceFile } from "./replace-file.ts"

/**
 * Stores what the next start must know if the gateway ends in the middle of some work. Each record has a small file.
 */
export function persistentRecords<T extends object>(name: string) {
  const folder = (...file: string[]) => statePath("state", name, ...file)
  /** Hashes the id: some ids come from outside, and can't be used as file names. */
  const fileOf = (id: string) => folder(`${createHash("sha256").update(id).digest("hex")}.json`)
  return {
    keep: (id: string, record: T) => void replaceFile(fileOf(id), JSON.stringify(record), { mode: 0o600 }),
    drop: (id: string) => rmSync(fileOf(id), { force: true }),
    all(): T[] {
      mkdirSync(folder(), { recursive: true, mode: 0o700 })
      return readdirSync(folder()).flatMap(file => {
        // The temporary file of an interrupted write.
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
