import { closeSync, openSync, readSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"

const header = Buffer.from("SQLite format 3\0")

const SQLITE_CORRUPT = 11
const SQLITE_NOTADB = 26

/** Throws if the file can't be read. */
export function isCorruptDatabase(path: string): boolean {
  return !hasHeader(path) || !passesQuickCheck(path)
}

export function hasHeader(path: string): boolean {
  const file = openSync(path, "r")
  try {
    const start = Buffer.alloc(header.length)
    return readSync(file, start) === header.length && start.equals(header)
  } finally {
    closeSync(file)
  }
}

/**
 * Whether SQLite finds no damage. A file that is locked or can't be opened now for another reason counts as sound, and
 * isn't worth a wait.
 */
function passesQuickCheck(path: string): boolean {
  try {
    using database = new DatabaseSync(path)
    return database.prepare("PRAGMA quick_check(1)").get()?.quick_check === "ok"
  } catch (error) {
    const code = (error as { errcode?: number }).errcode ?? 0
    return ![SQLITE_CORRUPT, SQLITE_NOTADB].includes(code & 0xff)
  }
}
