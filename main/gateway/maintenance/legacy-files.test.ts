import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { changeInstallRecords, getStateDatabasePath } from "../plugins/records/install-index.ts"
import { repairLegacyPluginInstallIndex } from "./legacy-install-index.ts"
import { preserveMemoryMigrationArchives } from "./memory-archives.ts"

let state: string

beforeEach(() => {
  state = mkdtempSync(join(tmpdir(), "legacy-files-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
})

test("an archive that the gateway would overwrite is renamed", () => {
  const folder = join(state, "memory")
  mkdirSync(folder)
  for (const name of ["a.md", "a.md.migrated", "a.md.migrated.2", "b.md.migrated"])
    writeFileSync(join(folder, name), name)
  expect(preserveMemoryMigrationArchives()).toMatchObject({ status: "updated" })
  expect(readdirSync(folder).sort()).toEqual(["a.md", "a.md.migrated.2", "a.md.migrated.3", "b.md.migrated"])
  expect(readFileSync(join(folder, "a.md.migrated.3"), "utf8")).toBe("a.md.migrated")
  expect(preserveMemoryMigrationArchives()).toMatchObject({ status: "unchanged" })
})

test("the legacy list of plug-ins loses only those that the database has", () => {
  const path = join(state, "plugins", "installs.json")
  mkdirSync(join(state, "plugins"))
  const text = JSON.stringify({
    installRecords: { whatsapp: {}, discord: {}, foreign: {} },
    plugins: [{ pluginId: "whatsapp" }, { pluginId: "foreign" }, "odd", { pluginId: "discord" }],
    own: 1,
  })
  writeFileSync(path, text)
  expect(repairLegacyPluginInstallIndex()).toMatchObject({ status: "unchanged" })

  changeInstallRecords(getStateDatabasePath(), records => {
    Object.assign(records, { whatsapp: {}, foreign: {} })
    return true
  })
  const backupPath = `${path}.tessro-backup`
  expect(repairLegacyPluginInstallIndex()).toEqual({
    status: "updated",
    removedPluginIds: ["whatsapp"],
    backupPath,
  })
  expect(readFileSync(backupPath, "utf8")).toBe(text)
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({
    installRecords: { discord: {}, foreign: {} },
    plugins: [{ pluginId: "foreign" }, "odd", { pluginId: "discord" }],
    own: 1,
  })
  writeFileSync(path, "[]")
  expect(repairLegacyPluginInstallIndex()).toMatchObject({ status: "invalid" })
})
