import { rmSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { expect, test } from "vitest"
import { installPackagedChannelPlugin } from "../install/installers.ts"
import { getPluginDir } from "../plugin-folder.ts"
import { readRecords, temporaryState } from "../testing/state-dir.ts"
import { changeInstallRecords, getLegacyStateDatabasePath, getStateDatabasePath } from "./install-index.ts"
import { removeLegacyConfigInstallMetadata } from "./legacy-config-records.ts"
import { syncInstallRecords } from "./sync-records.ts"
import { trustInstalledPlugin } from "./trust-plugin.ts"

const state = temporaryState()
const store = (path: string, records: object) =>
  changeInstallRecords(path, stored => Boolean(Object.assign(stored, records)))

test("a plug-in is recorded only under its current id, and other records stay", () => {
  store(getStateDatabasePath(), { mine: { version: "1" }, feishu: {} })
  store(getLegacyStateDatabasePath(), { mine: {}, "brantlix-lark": {} })
  expect(installPackagedChannelPlugin("feishu")).toEqual({ installed: true })
  expect(readRecords()).toEqual({
    mine: { version: "1" },
    "feishu-brantlix-plugin": {
      source: "path",
      spec: getPluginDir("feishu-brantlix-plugin"),
      sourcePath: getPluginDir("feishu-brantlix-plugin"),
      installPath: getPluginDir("feishu-brantlix-plugin"),
      version: "1.0.0",
      installedAt: expect.any(String),
    },
  })
  expect(readRecords(getLegacyStateDatabasePath())).toEqual({ mine: {} })
})

test("a record is written once, and removed with its plug-in", () => {
  installPackagedChannelPlugin("discord")
  const first = readRecords()
  expect(first.discord.resolvedSpec).toBe("@brantlix/discord@1.0.0")
  expect(syncInstallRecords()).toBe(true)
  expect(readRecords()).toEqual(first)
  rmSync(getPluginDir("discord"), { recursive: true })
  expect(syncInstallRecords()).toBe(true)
  expect(readRecords()).toEqual({})
})

test("an older gateway's table gets its missing columns", () => {
  store(getStateDatabasePath(), {})
  const database = new DatabaseSync(getStateDatabasePath())
  database.exec(`
    DROP TABLE installed_plugin_index;
    CREATE TABLE installed_plugin_index (
      index_key TEXT PRIMARY KEY, generated_at_ms INTEGER, install_records_json TEXT, updated_at_ms INTEGER
    );
    INSERT INTO installed_plugin_index VALUES ('installed-plugin-index', 1, 'no JSON', 1)`)
  expect(installPackagedChannelPlugin("discord")).toEqual({ installed: true })
  const row = database.prepare("SELECT * FROM installed_plugin_index").get()
  database.close()
  expect(row).toMatchObject({ version: 1, policy_hash: "tessro-managed", plugins_json: "[]", warning: null })
  expect(Object.keys(readRecords())).toEqual(["discord"])
})

test("recording a plug-in fails while the database is locked, and succeeds afterwards", () => {
  installPackagedChannelPlugin("discord")
  const gateway = new DatabaseSync(getStateDatabasePath())
  gateway.exec("BEGIN IMMEDIATE")
  expect(trustInstalledPlugin("discord", getPluginDir("discord"))).toBe(false)
  gateway.exec("COMMIT")
  gateway.close()
  expect(trustInstalledPlugin("discord", getPluginDir("discord"))).toBe(true)
})

test("records in the configuration are removed, except those of other plug-ins", async () => {
  expect(await removeLegacyConfigInstallMetadata()).toBe(true)
  const settings = '"channels": { "discord": { "allowFrom": [123456789012345678] } }'
  state.write("brantlix.json", `{ "plugins": { "installs": { "whatsapp": {}, "acpx": {} } }, ${settings} }`)
  expect(await removeLegacyConfigInstallMetadata()).toBe(true)
  expect(state.readJson("brantlix.json")).toEqual({
    plugins: { installs: { acpx: {} } },
    channels: { discord: { allowFrom: ["123456789012345678"] } },
  })
  state.write("brantlix.json", '{ "token": "cut')
  expect(await removeLegacyConfigInstallMetadata()).toBe(false)
  expect(state.read("brantlix.json")).toBe('{ "token": "cut')
})
