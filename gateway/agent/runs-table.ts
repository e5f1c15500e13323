import { mkdirSync, renameSync } from "node:fs"
import { DatabaseSync, type SQLInputValue } from "node:sqlite"
import { log } from "../config/log.ts"
import { statePath } from "../config/paths.ts"
import type { RunEnd, RunOrigin } from "../protocol/run-events.ts"

const keptRuns = 1000
/** SQLite's codes for a corrupt file and for one that is no database. The bits above the first eight say more. */
const damaged = [11, 26]
const isDamaged = (error: unknown) => damaged.includes((Object(error).errcode ?? 0) & 0xff)

/** How far the gateway is with one accepted prompt. */
export type Admission = {
  idempotencyKey: string
  runId: string
  sessionKey: string
  state: "accepted" | "queued" | "running" | "completed" | "failed" | "cancelled"
  /** The order of acceptance, also over restarts. */
  sequence: number
  acceptedAt: number
  updatedAt: number
  reason?:
    | "no_effective_progress"
    | "time_budget_exceeded"
    | "user_cancelled"
    | "gateway_interrupted"
    | "queued_behind_active_work"
  /** Why a running one only waits at the moment, in words for the user. */
  waitReason?: string
}

/** What is remembered of a run over restarts. One prompt can have several: each attempt has its own key. */
export type RunRecord = Admission & {
  origin: RunOrigin
  /** How it ended; nothing for a run that was cut. */
  outcome?: RunEnd["outcome"]
  resumedFromRunId?: string
}

let database: DatabaseSync | undefined

function open(): DatabaseSync {
  mkdirSync(statePath("state"), { recursive: true, mode: 0o700 })
  const opened = new DatabaseSync(path(), { timeout: 2000 })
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

const path = () => statePath("state", "gateway.sqlite")

function beginAnew(error: unknown): DatabaseSync {
  log.error(`${path()} is damaged and is begun anew: ${(error as Error).message}`)
  database?.close()
  database = undefined
  renameSync(path(), `${path()}.broken-${Date.now()}`)
  return open()
}

/** A file that a backup was copied over while it was in use opens well, and fails only when it is asked. */
function ask<T>(use: (database: DatabaseSync) => T): T | undefined {
  if (!database) return undefined
  try {
    return use(database)
  } catch (error) {
    if (!isDamaged(error)) throw error
    database = beginAnew(error)
    return use(database)
  }
}

/** Opens the table. Runs that the last process left open were cut with it. */
export function openRunsTable() {
  try {
    database = open()
  } catch (error) {
    if (!isDamaged(error)) throw error
    database = beginAnew(error)
  }
  run(
    `UPDATE runs SET state = 'failed', reason = 'gateway_interrupted', updatedAt = ?
     WHERE state IN ('accepted', 'queued', 'running')`,
    Date.now(),
  )
}

export function closeRunsTable() {
  database?.close()
  database = undefined
}

/** A memory that cannot be written must not end a run: the transcript is what counts. */
function run(sql: string, ...values: SQLInputValue[]) {
  try {
    ask(database => database.prepare(sql).run(...values))
  } catch (error) {
    log.error(`The table of runs: ${(error as Error).message}`)
  }
}

function select(condition: string, ...values: SQLInputValue[]): RunRecord | undefined {
  const row = ask(database =>
    database.prepare(`SELECT * FROM runs WHERE ${condition} ORDER BY sequence DESC LIMIT 1`).get(...values),
  )
  if (!row) return undefined
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as unknown as RunRecord
}

export function saveRun(record: RunRecord) {
  run(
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
  run("DELETE FROM runs WHERE sequence <= ?", record.sequence - keptRuns)
}

export const runByKey = (idempotencyKey: string) => select("idempotencyKey = ?", idempotencyKey)
export const runById = (sessionKey: string, runId: string) =>
  select("sessionKey = ? AND runId = ?", sessionKey, runId)
/** The newest of those that went on with a run. */
export const runAfter = ({ sessionKey, runId, sequence }: RunRecord) =>
  select("sessionKey = ? AND resumedFromRunId = ? AND sequence > ?", sessionKey, runId, sequence)
export const newestFinishedRun = (sessionKey: string) =>
  select("sessionKey = ? AND state IN ('completed', 'failed', 'cancelled')", sessionKey)

/** The chats of all remembered runs, by the ids of their prompts. */
export const chatsOfRuns = () =>
  new Map(
    (ask(database => database.prepare("SELECT runId, sessionKey FROM runs").all()) ?? []).map(row => [
      String(row.runId),
      String(row.sessionKey),
    ]),
  )

export const lastSequence = () => select("1")?.sequence ?? 0

export function keepUnacknowledged(eventId: string, payload: object) {
  run("INSERT OR REPLACE INTO unacknowledged VALUES (?, ?)", eventId, JSON.stringify(payload))
}

export const acknowledge = (eventId: string) => run("DELETE FROM unacknowledged WHERE eventId = ?", eventId)

export const unacknowledged = () =>
  (ask(database => database.prepare("SELECT payload FROM unacknowledged").all()) ?? []).map(row =>
    JSON.parse(String(row.payload)),
  )
