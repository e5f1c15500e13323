import { existsSync, mkdirSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { statePath } from "../config/paths.ts"

const path = () => statePath("state", "brantlix.sqlite")

/**
 * The folders of the sessions. The application reads this table and writes the same file without waiting for
 * locks, so the file is never held open.
 */
function withDatabase<T>(use: (database: DatabaseSync) => T): T {
  mkdirSync(statePath("state"), { recursive: true, mode: 0o700 })
  const database = new DatabaseSync(path(), { timeout: 5000 })
  try {
    // In the same step as opening: a file without a header looks damaged to the application.
    database.exec(
      `CREATE TABLE IF NOT EXISTS acp_replay_sessions
       (session_key TEXT PRIMARY KEY, session_id TEXT NOT NULL, cwd TEXT NOT NULL, updated_at INTEGER NOT NULL)`,
    )
    return use(database)
  } finally {
    database.close()
  }
}

export function recordFolder(sessionKey: string, sessionId: string, cwd: string) {
  // A chat is opened far more often than it changes, and each writing waits for the disk.
  if (recordedFolder(sessionKey) === cwd && recordedIds(sessionKey).get(sessionKey) === sessionId) return
  withDatabase(database =>
    database
      .prepare("INSERT OR REPLACE INTO acp_replay_sessions VALUES (?, ?, ?, ?)")
      .run(sessionKey, sessionId, cwd, Date.now()),
  )
}

export const recordedFolder = (sessionKey: string) => recordedFolders(sessionKey).get(sessionKey)

/** The folder of each session that has one, or of a single one. */
export const recordedFolders = (sessionKey?: string) => recorded("cwd", sessionKey)

/** The id of each session that has a folder, or of a single one. */
export const recordedIds = (sessionKey?: string) => recorded("session_id", sessionKey)

function recorded(column: "cwd" | "session_id", sessionKey?: string): Map<string, string> {
  if (!existsSync(path())) return new Map()
  const rows = withDatabase(database =>
    database
      .prepare(`SELECT session_key, ${column} FROM acp_replay_sessions WHERE ?1 IS NULL OR session_key = ?1`)
      .all(sessionKey ?? null),
  )
  return new Map(rows.map(row => [String(row.session_key), String(row[column])]))
}
