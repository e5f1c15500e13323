import { closeSync, openSync, readSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"

const header = Buffer.from("SQLite format 3\0")

/** SQLite's codes for a malformed file and for one that is no database. */
const damageCodes = [11, 26]

/** Fails when the file cannot be read. */
export function isDamagedDatabase(path: string): boolean {
  return !hasHeader(path) || !isSoundInside(path)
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

/** A file that is locked or otherwise can't be opened now is none the worse for it, and not worth a wait. */
function isSoundInside(path: string): boolean {
  try {
    using database = new DatabaseSync(path)
    return database.prepare("PRAGMA quick_check(1)").get()?.quick_check === "ok"
  } catch (error) {
    const code = (error as { errcode?: number }).errcode ?? 0
    return !damageCodes.includes(code & 0xff)
  }
}
