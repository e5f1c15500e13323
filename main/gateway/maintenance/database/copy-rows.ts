import { renameSync, rmSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { hasHeader } from "./check-database.ts"

/**
 * Creates a new database with all that is still readable in another one. Returns false, and creates no file, if nothing
 * is.
 */
export function copyReadableRows(from: string, to: string): boolean {
  const draft = `${to}.tessro.tmp`
  if (!hasHeader(from)) return false
  const removeDraft = () => rmSync(draft, { force: true })
  removeDraft()
  try {
    using source = new DatabaseSync(from, { readOnly: true, timeout: 500 })
    // `VACUUM INTO` is enough if the file is sound, or only its indexes are damaged.
    if (!attempt(() => source.prepare("VACUUM INTO ?").run(draft))) {
      removeDraft()
      if (!copyTables(source, draft)) return false
    }
    renameSync(draft, to)
    return true
  } finally {
    removeDraft()
  }
}

function copyTables(source: DatabaseSync, draft: string): boolean {
  using target = new DatabaseSync(draft, { enableForeignKeyConstraints: false })
  const parts = readSchema(source)
  target.exec("BEGIN")
  // Tables first, since everything else refers to them.
  for (const { name, sql } of parts.filter(({ type }) => type === "table")) {
    if (attempt(() => target.exec(sql))) copyTable(source, target, `"${name.replaceAll('"', '""')}"`)
  }
  for (const { sql } of parts.filter(({ type }) => type !== "table")) attempt(() => target.exec(sql))
  target.exec("COMMIT")
  return parts.length > 0
}

interface SchemaPart {
  type: string
  name: string
  sql: string
}

function readSchema(source: DatabaseSync): SchemaPart[] {
  let parts: unknown[] = []
  attempt(() => {
    parts = source
      .prepare("SELECT type, name, sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'")
      .all()
  })
  return parts as SchemaPart[]
}

/**
 * Reads a table from its beginning up to the damage, and then from its end: only the rows within the damage are lost.
 */
function copyTable(source: DatabaseSync, target: DatabaseSync, table: string): void {
  for (const order of ["ASC", "DESC"]) {
    const isWhole = attempt(() => {
      // Doesn't use an index, which may be what is damaged.
      const rows = source.prepare(`SELECT rowid, * FROM ${table} NOT INDEXED ORDER BY rowid ${order}`)
      rows.setReturnArrays(true)
      rows.setReadBigInts(true)
      const columns = rows.columns().slice(1)
      const names = ["rowid", ...columns.map(({ name }) => `"${name.replaceAll('"', '""')}"`)]
      const insert = target.prepare(
        `INSERT OR IGNORE INTO ${table} (${names.join(", ")}) VALUES (${names.map(() => "?").join(", ")})`,
      )
      for (const row of rows.iterate() as Iterable<unknown>) insert.run(...(row as string[]))
    })
    if (isWhole) return
  }
}

const SQLITE_BUSY = 5
const SQLITE_LOCKED = 6
const SQLITE_FULL = 13
const transientErrors = [SQLITE_BUSY, SQLITE_LOCKED, SQLITE_FULL]

/**
 * Returns false if the damage is in the way. Throws if the next start may succeed (the database is locked, or the disk
 * full): otherwise readable rows would be lost.
 */
function attempt(task: () => void): boolean {
  try {
    task()
    return true
  } catch (error) {
    if (transientErrors.includes(((error as { errcode?: number }).errcode ?? 0) & 0xff)) throw error
    return false
  }
}
