import { existsSync } from "node:fs"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

type Row = Record<string, unknown> | undefined

/** Returns the working directories that the gateway's database has for these sessions, by session key. */
export function openGatewayStateDb(sessionKeys: readonly string[]): Map<string, string> {
  const folders = new Map<string, string>()
  const keys = new Set(sessionKeys.map(key => key.trim()).filter(key => key))
  const path = join(getBrantlixStateDir(), "state", "brantlix.sqlite")
  if (!keys.size || !existsSync(path)) return folders
  try {
    // The timeout is for the gateway, which may be writing at the same time.
    using database = new DatabaseSync(path, { readOnly: true, timeout: 500 })
    const replayed = rowReader(
      database,
      "SELECT cwd FROM acp_replay_sessions WHERE session_key = ? ORDER BY updated_at DESC, session_id ASC LIMIT 1",
    )
    const session = rowReader(database, "SELECT * FROM acp_sessions WHERE session_key = ?")
    for (const key of keys) {
      const folder = folderIn(replayed(key)) ?? sessionFolder(session(key))
      if (folder) folders.set(key, folder)
    }
  } catch {
    // Sessions without a folder are shown as such.
  }
  return folders
}

/** Returns a function that reads a row by session key, and finds nothing if the table is missing. */
function rowReader(database: DatabaseSync, query: string): (key: string) => Row {
  try {
    const statement = database.prepare(query)
    return key => statement.get(key)
  } catch {
    return () => undefined
  }
}

function sessionFolder(row: Row): string | undefined {
  return folderIn(parsed(row?.runtime_options_json)) ?? folderIn(row)
}

function folderIn(row: Row): string | undefined {
  return typeof row?.cwd === "string" ? row.cwd.trim() || undefined : undefined
}

function parsed(json: unknown): Row {
  try {
    return JSON.parse(String(json)) ?? undefined
  } catch {
    return undefined
  }
}
