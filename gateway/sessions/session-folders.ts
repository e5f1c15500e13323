import { existsSync, mkdirSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, sep } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { gatewayPath, statePath } from "../core/paths.ts"

const path = () => statePath("state", "brantlix.sqlite")

/**
 * Opens the database with the sessions' folders for a single use. The application reads this table and writes to the
 * same file without waiting for locks, so the file is never kept open.
 */
function withFoldersDatabase<T>(use: (database: DatabaseSync) => T): T {
  mkdirSync(statePath("state"), { recursive: true, mode: 0o700 })
  const database = new DatabaseSync(path(), { timeout: 5000 })
  try {
    // Runs immediately after opening: the application would take a file without a header for corrupt.
    database.exec(
      `CREATE TABLE IF NOT EXISTS acp_replay_sessions
       (session_key TEXT PRIMARY KEY, session_id TEXT NOT NULL, cwd TEXT NOT NULL, updated_at INTEGER NOT NULL)`,
    )
    return use(database)
  } finally {
    database.close()
  }
}

/** Stores the folder in which a chat was opened, unless that is missing. */
export function recordFolder(sessionKey: string, sessionId: string, cwd: string) {
  // Chats are opened far more often than they change, and each write waits for the disk.
  const isKnown =
    recorded("cwd", sessionKey).get(sessionKey) === cwd &&
    recorded("session_id", sessionKey).get(sessionKey) === sessionId
  // A chat whose folder is missing can still be opened for reading. Its recorded folder stays, since it can come back.
  if (isKnown || !existsSync(cwd)) return
  withFoldersDatabase(database =>
    database
      .prepare("INSERT OR REPLACE INTO acp_replay_sessions VALUES (?, ?, ?, ?)")
      .run(sessionKey, sessionId, cwd, Date.now()),
  )
}

export const recordedFolder = (sessionKey: string) => recordedFolders(sessionKey).get(sessionKey)

/** Returns the recorded folders by session key, of all sessions or of a single one. */
export const recordedFolders = (sessionKey?: string) =>
  new Map([...recorded("cwd", sessionKey)].map(([key, folder]) => [key, relocateToHome(folder)]))

/** Finds "/home/anna" and "workspace-poet/site" in "/home/anna/.brantlix/workspace-poet/site". */
const workspacePattern = /^(.*)[/\\]\.brantlix[/\\](workspace(?:-[^/\\]+)?(?:[/\\].*)?)$/

/**
 * Corrects the path of an agent's folder after the user's home was renamed or copied: the agents' folders have moved
 * along with it.
 */
function relocateToHome(folder: string): string {
  const [, , name] = workspacePattern.exec(folder) ?? []
  return name && (existsSync(gatewayPath(name)) || !existsSync(folder)) ? gatewayPath(name) : folder
}

/**
 * Corrects the paths of the user's own folders after the home was renamed. Recognises the former home by the agents'
 * folders in it. It must be missing as a whole: if only a disk is disconnected, its chats must not continue in a local
 * folder of the same name.
 */
export function updateRenamedHome() {
  const home = homedir()
  const homes = new Set(
    [...recorded("cwd").values()].map(folder => workspacePattern.exec(folder)?.[1] ?? home),
  )
  for (const former of homes) {
    if (former === home || dirname(former) !== dirname(home) || existsSync(former)) continue
    withFoldersDatabase(database =>
      database
        .prepare(
          `UPDATE acp_replay_sessions SET cwd = ?1 || substr(cwd, length(?2) + 1)
           WHERE substr(cwd, 1, length(?2) + 1) = ?2 || ?3`,
        )
        .run(home, former, sep),
    )
  }
}

/** Returns the session id of each session that has a recorded folder, by session key. */
export const recordedIds = () => recorded("session_id")

function recorded(column: "cwd" | "session_id", sessionKey?: string): Map<string, string> {
  if (!existsSync(path())) return new Map()
  // A single condition for both cases would scan the whole table each time.
  const [where, ...keys] = sessionKey === undefined ? [""] : [" WHERE session_key = ?", sessionKey]
  const rows = withFoldersDatabase(database =>
    database.prepare(`SELECT session_key, ${column} FROM acp_replay_sessions${where}`).all(...keys),
  )
  return new Map(rows.map(row => [String(row.session_key), String(row[column])]))
}
