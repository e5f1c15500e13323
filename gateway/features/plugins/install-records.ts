import { existsSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { parseObject } from "../../config/parse-json.ts"
import { log } from "../../core/log.ts"
import { statePath } from "../../core/paths.ts"

export type InstallRecord = { installPath?: string; version?: string }

/** Returns the plug-ins that the application has installed, by id. The gateway only reads this table. */
export function readInstallRecords(): Record<string, InstallRecord> {
  const path = statePath("state", "brantlix.sqlite")
  if (!existsSync(path)) return {}
  let database: DatabaseSync | undefined
  try {
    database = new DatabaseSync(path, { readOnly: true, timeout: 2000 })
    const row = database
      .prepare("SELECT install_records_json AS records FROM installed_plugin_index WHERE index_key = ?")
      .get("installed-plugin-index")
    return parseObject(String(row?.records ?? "{}")) as Record<string, InstallRecord>
  } catch (error) {
    log.error(`${path} cannot be read, so no plug-in counts as installed: ${(error as Error).message}`)
    return {}
  } finally {
    database?.close()
  }
}
