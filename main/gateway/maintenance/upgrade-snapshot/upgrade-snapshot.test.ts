import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { takeUpgradeSnapshot } from "../../launch/upgrade-snapshot.ts"
import { completeUpgradeSnapshot } from "./complete-snapshot.ts"
import { createUpgradeSnapshot } from "./create-snapshot.ts"

let state: string
const at = (...path: string[]) => join(state, ...path)
const write = (path: string, text: string) => {
  mkdirSync(dirname(at(path)), { recursive: true })
  writeFileSync(at(path), text)
}
const markerPath = "migrations/tessro-brantlix-2026.7.1.json"
const marker = () => JSON.parse(readFileSync(at(markerPath), "utf8"))

beforeEach(() => {
  state = mkdtempSync(join(tmpdir(), "snapshot-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
})

test("an upgrade keeps a copy of the older version's files until the new gateway has been ready", async () => {
  write("elsewhere.json", "{}")
  symlinkSync(at("elsewhere.json"), at("brantlix.json"))
  write("state/brantlix.sqlite", "database")
  write("agents/main/agent/auth-profiles.json", "keys")
  symlinkSync(at("agents/main"), at("agents/linked"))
  write("migrations/tessro-brantlix-2026.7.1.snapshot/half", "of a start that was cut")
  const files = ["agents/main/agent/auth-profiles.json", "state-files/state/brantlix.sqlite"]

  const { snapshotDir } = await createUpgradeSnapshot()
  expect(marker()).toMatchObject({ status: "snapshot-created", files })
  expect(readdirSync(snapshotDir)).toEqual(["agents", "state-files"])
  expect(readFileSync(join(snapshotDir, files[0]!), "utf8")).toBe("keys")
  write("state/brantlix.sqlite", "changed by the new version")
  expect(await createUpgradeSnapshot()).toEqual({ status: "exists", snapshotDir, files })
  expect(readFileSync(join(snapshotDir, files[1]!), "utf8")).toBe("database")

  expect(await completeUpgradeSnapshot()).toEqual({ status: "removed", snapshotDir })
  expect(existsSync(snapshotDir)).toBe(false)
  expect(await completeUpgradeSnapshot()).toMatchObject({ status: "already-completed" })
  expect(await createUpgradeSnapshot()).toMatchObject({ status: "completed", files })
})

const good = {
  schemaVersion: 1,
  sourceVersion: "2026.6.5",
  targetVersion: "2026.7.1",
  status: "snapshot-created",
  createdAt: "",
  files: [],
}

test.each([
  ["truncated", '{ "schemaVersion": 1, ', "JSON"],
  [
    "of another version",
    JSON.stringify({ ...good, targetVersion: "2026.8.0" }),
    "Invalid Brantlix upgrade marker",
  ],
  ["without its snapshot", JSON.stringify(good), "Brantlix upgrade snapshot is missing"],
])("an upgrade marker that is %s is set aside, and the start continues", async (_, text, reason) => {
  write(markerPath, text)
  write("brantlix.json", "{}")
  await expect(createUpgradeSnapshot()).rejects.toThrow(reason)
  await takeUpgradeSnapshot()
  expect(marker()).toMatchObject({ status: "snapshot-created", files: ["config/brantlix.json"] })
  expect(readFileSync(at(`${markerPath}.tessro-corrupt`), "utf8")).toBe(text)
})

test("a folder that can't be written ends the start with an error that names it", async () => {
  write("migrations", "a file of this name")
  await expect(takeUpgradeSnapshot()).rejects.toThrow(`${at("migrations")} can't be read or written`)
})
