import { existsSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { parseJson } from "../../core/parse-json.ts"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { getLegacyStateDatabasePath, getStateDatabasePath } from "../plugins/records/install-index.ts"

/** What the database says of installed plug-ins, by their ids. An older database counts when the present one says nothing. */
export function readTrustedInstallRecords(): JsonObject {
  for (const path of [getStateDatabasePath(), getLegacyStateDatabasePath()]) {
    if (!existsSync(path)) continue
    try {
      using database = new DatabaseSync(path, { readOnly: true })
      const row = database
        .prepare("SELECT install_records_json AS text FROM installed_plugin_index WHERE index_key = ?")
        .get("installed-plugin-index")
      if (typeof row?.text !== "string") return {}
      const records = parseJson(row.text)
      return isPlainObject(records) ? records : {}
    } catch {
      // The other one may be readable.
    }
  }
  return {}
}
