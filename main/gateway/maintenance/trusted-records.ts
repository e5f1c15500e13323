import { existsSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { parseJson } from "../../core/parse-json.ts"
import {
  getLegacyStateDatabasePath,
  getStateDatabasePath,
  readRecordsText,
} from "../plugins/records/install-index.ts"

/**
 * Returns what the database says of installed plug-ins, by id. Falls back to the database of older gateways if the
 * current one is missing or unreadable.
 */
export function readTrustedInstallRecords(): JsonObject {
  for (const path of [getStateDatabasePath(), getLegacyStateDatabasePath()]) {
    if (!existsSync(path)) continue
    try {
      using database = new DatabaseSync(path, { readOnly: true })
      const text = readRecordsText(database)
      if (typeof text !== "string") return {}
      const records = parseJson(text)
      return isPlainObject(records) ? records : {}
    } catch {
      // The other database may be readable.
    }
  }
  return {}
}
