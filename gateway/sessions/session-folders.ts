import { existsSync, mkdirSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, sep } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { homePath, statePath } from "../core/paths.ts"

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
  const isKnown =
    recorded("cwd", sessionKey).get(sessionKey) === cwd &&
    recorded("session_id", sessionKey).get(sessionKey) === sessionId
  // A chat whose folder is gone is opened to be read, and the folder can come back.
  if (isKnown || !existsSync(cwd)) return
  withDatabase(database =>
    database
      .prepare("INSERT OR REPLACE INTO acp_replay_sessions VALUES (?, ?, ?, ?)")
      .run(sessionKey, sessionId, cwd, Date.now()),
  )
}

export const recordedFolder = (sessionKey: string) => recordedFolders(sessionKey).get(sessionKey)

/** The folder of each session that has one, or of a single one. */
export const recordedFolders = (sessionKey?: string) =>
  new Map([...recorded("cwd", sessionKey)].map(([key, folder]) => [key, inThisHome(folder)]))

const agentsFolder = /^(.*)[/\\]\.brantlix[/\\](workspace(?:-[^/\\]+)?(?:[/\\].*)?)$/

/**
 * A home gets another name with its user, or is a copy of one that is still there. The agents' folders have come along.
 */
function inThisHome(folder: string): string {
  const [, , name] = agentsFolder.exec(folder) ?? []
  return name && (existsSync(homePath(name)) || !existsSync(folder)) ? homePath(name) : folder
}

/**
 * When a home has got another name, the user's own folders have come along, too. A home is known by its agents' folders,
 * and has to be gone as a whole: of a disk that is not connected, no chat may go on in a folder here that has the same
 * name.
 */
export function followHome() {
  const home = homedir()
  const homes = new Set([...recorded("cwd").values()].map(folder => agentsFolder.exec(folder)?.[1] ?? home))
  for (const former of homes) {
    if (former === home || dirname(former) !== dirname(home) || existsSync(former)) continue
    withDatabase(database =>
      database
        .prepare(
          `UPDATE acp_replay_sessions SET cwd = ?1 || substr(cwd, length(?2) + 1)
           WHERE substr(cwd, 1, length(?2) + 1) = ?2 || ?3`,
        )
        .run(home, former, sep),
    )
  }
}

/** The id of each session that has a folder. */
export const recordedIds = () => recorded("session_id")

function recorded(column: "cwd" | "session_id", sessionKey?: string): Map<string, string> {
  if (!existsSync(path())) return new Map()
  // A condition for both would read all of them each time.
  const [where, ...keys] = sessionKey === undefined ? [""] : [" WHERE session_key = ?", sessionKey]
  const rows = withDatabase(database =>
    database.prepare(`SELECT session_key, ${column} FROM acp_replay_sessions${where}`).all(...keys),
  )
  return new Map(rows.map(row => [String(row.session_key), String(row[column])]))
}
