import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { beforeEach, expect, test, vi } from "vitest"
import { repairLegacyStateDatabase } from "./repair-state-database.ts"

let state: string
let current: string
let legacy: string

beforeEach(() => {
  state = mkdtempSync(join(tmpdir(), "database-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  current = join(state, "state", "brantlix.sqlite")
  legacy = join(state, "brantlix.sqlite")
  mkdirSync(join(state, "state"))
})

const chatCount = 2000

function makeDatabase(path: string, folder: string) {
  using database = new DatabaseSync(path)
  database.exec(`
    CREATE TABLE acp_replay_sessions (session_key TEXT PRIMARY KEY, cwd TEXT NOT NULL, updated_at INTEGER);
    CREATE INDEX by_time ON acp_replay_sessions (updated_at);
    WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ${chatCount})
    INSERT INTO acp_replay_sessions SELECT 'agent:main:' || n, '${folder}', 9007199254740993 FROM number`)
}

/** Overwrites the page whose number `find` returns. */
function breakPage(path: string, find: (rootOf: (name: string) => number, pageCount: number) => number) {
  const database = new DatabaseSync(path)
  const rootOf = (name: string) =>
    Number(database.prepare("SELECT rootpage FROM sqlite_schema WHERE name = ?").get(name)!.rootpage)
  const page = find(rootOf, Number(database.prepare("PRAGMA page_count").get()!.page_count))
  database.close()
  const bytes = readFileSync(path)
  bytes.fill(0xff, (page - 1) * 4096, page * 4096)
  writeFileSync(path, bytes)
}

function readChats(path = current) {
  using database = new DatabaseSync(path, { readOnly: true })
  expect(database.prepare("PRAGMA integrity_check").get()).toEqual({ integrity_check: "ok" })
  const count = database.prepare("SELECT count(*) AS count FROM acp_replay_sessions").get()!.count
  const one = database.prepare("SELECT cwd FROM acp_replay_sessions WHERE session_key = ?")
  return { count, folder: one.get("agent:main:7")?.cwd }
}

test("an intact database stays unchanged, even while another process is writing to it", () => {
  makeDatabase(current, "/new")
  makeDatabase(legacy, "/old")
  using writer = new DatabaseSync(current)
  writer.exec("BEGIN EXCLUSIVE")
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "unchanged" })
  writer.exec("ROLLBACK")
  expect(readChats()).toEqual({ count: chatCount, folder: "/new" })
})

test("a missing database is restored from that of an older version", () => {
  makeDatabase(legacy, "/old")
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "updated", restoredFromPath: legacy })
  expect(readChats()).toEqual({ count: chatCount, folder: "/old" })
  expect(readChats(legacy)).toEqual({ count: chatCount, folder: "/old" })
})

test("a file that is no database is set aside and replaced with the older version's database", () => {
  makeDatabase(legacy, "/old")
  writeFileSync(current, "<html>")
  writeFileSync(`${current}-wal`, "its companion")
  writeFileSync(`${current}.tessro-corrupt-wal`, "of an earlier accident")
  const backupPath = `${current}.tessro-corrupt.2`
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "quarantined", backupPath })
  expect(readFileSync(backupPath, "utf8")).toBe("<html>")
  expect(readFileSync(`${backupPath}-wal`, "utf8")).toBe("its companion")
  expect(readChats()).toEqual({ count: chatCount, folder: "/old" })
})

test("an empty file is set aside, and nothing replaces it if there is no older database", () => {
  writeFileSync(current, "")
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "quarantined" })
  expect(existsSync(current)).toBe(false)
  expect(readdirSync(join(state, "state"))).toEqual(["brantlix.sqlite.tessro-corrupt"])
})

test("a corrupt index loses no row", () => {
  makeDatabase(current, "/new")
  makeDatabase(legacy, "/old")
  breakPage(current, rootOf => rootOf("sqlite_autoindex_acp_replay_sessions_1"))
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "quarantined" })
  expect(readChats()).toEqual({ count: chatCount, folder: "/new" })
})

test("a corrupt page loses only its own rows", () => {
  makeDatabase(current, "/new")
  breakPage(current, (_, pageCount) => Math.round(pageCount / 2))
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "quarantined" })
  const { count, folder } = readChats()
  expect(count).toBeGreaterThan(chatCount * 0.9)
  expect(folder).toBe("/new")
})

test("a database whose repair fails stays unchanged for the next start", () => {
  makeDatabase(current, "/new")
  breakPage(current, rootOf => rootOf("sqlite_autoindex_acp_replay_sessions_1"))
  const bytes = readFileSync(current)
  // Blocks the path of the new file's draft.
  mkdirSync(`${current}.tessro.tmp`)
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "failed", sourcePath: current })
  expect(readFileSync(current)).toEqual(bytes)
  rmdirSync(`${current}.tessro.tmp`)
  expect(repairLegacyStateDatabase()).toMatchObject({ status: "quarantined" })
  expect(readChats()).toEqual({ count: chatCount, folder: "/new" })
})
