import { mkdirSync, renameSync } from "node:fs"
import { DatabaseSync, type SQLInputValue } from "node:sqlite"
import { log } from "../core/log.ts"
import { statePath } from "../core/paths.ts"
import type { RunEnd, RunOrigin } from "../protocol/run-events.ts"

const maxRuns = 1000
const SQLITE_CORRUPT = 11
const SQLITE_NOTADB = 26
/** Extended error codes have more details in the bits above the first eight. */
const isCorrupt = (error: unknown) =>
  [SQLITE_CORRUPT, SQLITE_NOTADB].includes((Object(error).errcode ?? 0) & 0xff)

/** The state of an accepted prompt, as the application sees it. */
export type Admission = {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"
  /** The order of acceptance, continued after a restart. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?:
    | "no_effective_progress"
    | "time_budget_exceeded"
    | "user_cancelled"
    | "gateway_interrupted"
    | "queued_behind_active_work"
  /** Why a running run is paused at the moment, as a message for the user. */
  waitReason?: string
}

/** What survives a restart. One prompt can have several rows: each attempt has its own key. */
export type RunRecord = Admission & {
  origin: RunOrigin
  /** Undefined until the run ends, and if it was interrupted. */
  outcome?: RunEnd["outcome"]
  resumedFromRunId?: string
}

let database: DatabaseSync | undefined

function openDatabase(): DatabaseSync {
  mkdirSync(statePath("state"), { recursive: true, mode: 0o700 })
  const opened = new DatabaseSync(databasePath(), { timeout: 2000 })
  opened.exec(`
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    CREATE TABLE IF NOT EXISTS runs (
      idempotencyKey TEXT PRIMARY KEY, runId TEXT NOT NULL, sessionKey TEXT NOT NULL, sequence INTEGER NOT NULL,
      origin TEXT NOT NULL, state TEXT NOT NULL, reason TEXT, outcome TEXT, resumedFromRunId TEXT,
      acceptedAt INTEGER NOT NULL, updatedAt INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS runs_by_session ON runs (sessionKey, sequence);
    CREATE TABLE IF NOT EXISTS unacknowledged (eventId TEXT PRIMARY KEY, payload TEXT NOT NULL);`)
  return opened
}

const databasePath = () => statePath("state", "gateway.sqlite")

function recreateDatabase(error: unknown): DatabaseSync {
  log.error(`${databasePath()} is corrupt and is recreated: ${(error as Error).message}`)
  database?.close()
  database = undefined
  renameSync(databasePath(), `${databasePath()}.broken-${Date.now()}`)
  return openDatabase()
}

/**
 * Runs a query, and replaces the database if it is corrupt. If a backup was copied over the file while it was in use,
 * it opens without error and fails only here.
 */
function withRunsDatabase<T>(use: (database: DatabaseSync) => T): T | undefined {
  if (!database) return undefined
  try {
    return use(database)
  } catch (error) {
    if (!isCorrupt(error)) throw error
    database = recreateDatabase(error)
    return use(database)
  }
}

/** Opens the table, and marks the runs as interrupted that the last process left open. */
export function openRunsTable() {
  try {
    database = openDatabase()
  } catch (error) {
    if (!isCorrupt(error)) throw error
    database = recreateDatabase(error)
  }
  execute(
    `UPDATE runs SET state = 'failed', reason = 'gateway_interrupted', updatedAt = ?
     WHERE state IN ('accepted', 'queued', 'running')`,
    Date.now(),
  )
}

export function closeRunsTable() {
  database?.close()
  database = undefined
}

/** Only logs errors: the transcript is what counts, and a run must not fail because of this table. */
function execute(sql: string, ...values: SQLInputValue[]) {
  try {
    withRunsDatabase(database => database.prepare(sql).run(...values))
  } catch (error) {
    log.error(`The table of runs: ${(error as Error).message}`)
  }
}

function select(condition: string, ...values: SQLInputValue[]): RunRecord | undefined {
  const row = withRunsDatabase(database =>
    database.prepare(`SELECT * FROM runs WHERE ${condition} ORDER BY sequence DESC LIMIT 1`).get(...values),
  )
  if (!row) return undefined
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as unknown as RunRecord
}

export function saveRun(record: RunRecord) {
  execute(
    `INSERT OR REPLACE INTO runs (idempotencyKey, runId, sessionKey, sequence, origin, state, reason, outcome,
     resumedFromRunId, acceptedAt, updatedAt) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    record.idempotencyKey,
    record.runId,
    record.sessionKey,
    record.sequence,
    record.origin,
    record.state,
    record.reason ?? null,
    record.outcome ?? null,
    record.resumedFromRunId ?? null,
    record.acceptedAt,
    record.updatedAt,
  )
  execute("DELETE FROM runs WHERE sequence <= ?", record.sequence - maxRuns)
}

export const runByKey = (idempotencyKey: string) => select("idempotencyKey = ?", idempotencyKey)
export const runById = (sessionKey: string, runId: string) =>
  select("sessionKey = ? AND runId = ?", sessionKey, runId)
/** Returns the newest run that resumed this one. */
export const runThatResumed = ({ sessionKey, runId, sequence }: RunRecord) =>
  select("sessionKey = ? AND resumedFromRunId = ? AND sequence > ?", sessionKey, runId, sequence)
export const newestFinishedRun = (sessionKey: string) =>
  select("sessionKey = ? AND state IN ('completed', 'failed', 'cancelled')", sessionKey)

/** Maps the prompt ids of all stored runs to their sessions. */
export const sessionsByRunId = () =>
  new Map(
    (withRunsDatabase(database => database.prepare("SELECT runId, sessionKey FROM runs").all()) ?? []).map(
      row => [String(row.runId), String(row.sessionKey)],
    ),
  )

export const lastSequence = () => select("1")?.sequence ?? 0

export function storeUnacknowledged(eventId: string, payload: object) {
  execute("INSERT OR REPLACE INTO unacknowledged VALUES (?, ?)", eventId, JSON.stringify(payload))
}

export const acknowledge = (eventId: string) =>
  execute("DELETE FROM unacknowledged WHERE eventId = ?", eventId)

export const unacknowledged = () =>
  (withRunsDatabase(database => database.prepare("SELECT payload FROM unacknowledged").all()) ?? []).map(
    row => JSON.parse(String(row.payload)),
  )
