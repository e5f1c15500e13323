import { existsSync, mkdirSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { statePath } from "../config/paths.ts"

/**
 * The folders of the sessions. The application reads this table and writes the same file without waiting for
 * locks, so the file is never held open.
 */
function withDatabase<T>(use: (database: DatabaseSync) => T): T {
  mkdirSync(statePath("state"), { recursive: true })
  const database = new DatabaseSync(statePath("state", "brantlix.sqlite"), { timeout: 5000 })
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
  withDatabase(database =>
    database
      .prepare("INSERT OR REPLACE INTO acp_replay_sessions VALUES (?, ?, ?, ?)")
      .run(sessionKey, sessionId, cwd, Date.now()),
  )
}

export function recordedFolder(sessionKey: string): string | undefined {
  if (!existsSync(statePath("state", "brantlix.sqlite"))) return undefined
  const row = withDatabase(database =>
    database.prepare("SELECT cwd FROM acp_replay_sessions WHERE session_key = ?").get(sessionKey),
  )
  return row ? String(row.cwd) : undefined
}
