/*
 * Writes a minimal plug-in package into a home folder and, unless told otherwise, registers it in
 * the SQLite database there. The options can make the files and the record disagree, or leave the
 * record out.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { fileURLToPath } from "node:url"

/**
 * Two levels above this folder, which is `gateway`.
 */
const gateway = fileURLToPath(new URL("../..", import.meta.url))

type Options = { version?: string; recordedVersion?: string; hasRecord?: boolean }

/** Installs the plug-in of a messenger in a home folder and records it in the database, as the application does. */
export function installPlugin(home: string, channelId: string, options: Options = {}) {
  // The recorded version follows `version` unless it is given: `{ version: "2.0.0" }` records
  // 2.0.0 too.
  const { version = "1.0.0", recordedVersion = version, hasRecord = true } = options
  const state = join(home, ".brantlix")
  const folder = join(state, "extensions", channelId)
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text)
  mkdirSync(join(folder, "node_modules"), { recursive: true })
  // Lets the import in `index.js` below resolve to this gateway. It throws if the link exists, so
  // install a channel only once in each home.
  symlinkSync(gateway, join(folder, "node_modules", "brantlix"))
  write("brantlix.plugin.json", JSON.stringify({ id: channelId }))
  write("package.json", JSON.stringify({ name: channelId, version, type: "module", main: "index.js" }))
  write(
    "index.js",
    `import { channel } from "brantlix/plugin-sdk/channels"
     export default { id: "${channelId}", channels: [channel("${channelId}")] }`,
  )
  if (!hasRecord) return
  mkdirSync(join(state, "state"), { recursive: true })
  const database = new DatabaseSync(join(state, "state", "brantlix.sqlite"))
  database.exec(
    "CREATE TABLE IF NOT EXISTS installed_plugin_index (index_key TEXT PRIMARY KEY, install_records_json TEXT)",
  )
  const row = database.prepare("SELECT install_records_json AS text FROM installed_plugin_index").get()
  // Starts from the records already there, so that plug-ins installed earlier stay registered.
  const records = JSON.parse(String(row?.text ?? "{}"))
  records[channelId] = { installPath: folder, version: recordedVersion }
  // The key is fixed, so this replaces the one row that holds all records.
  database
    .prepare("INSERT OR REPLACE INTO installed_plugin_index VALUES ('installed-plugin-index', ?)")
    .run(JSON.stringify(records))
  database.close()
}
