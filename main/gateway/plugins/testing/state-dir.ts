import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { afterEach, beforeEach, vi } from "vitest"
import { getStateDatabasePath } from "../records/install-index.ts"

/** Creates a home folder for each test, with the gateway's state in ".brantlix". */
export function temporaryState() {
  let home = ""
  beforeEach(() => {
    home = realpathSync(mkdtempSync(join(tmpdir(), "plugins-")))
    vi.stubEnv("BRANTLIX_STATE_DIR", join(home, ".brantlix"))
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true, force: true })
  })
  const path = (...parts: string[]) => join(home, ".brantlix", ...parts)
  return {
    path,
    home: () => home,
    read: (...parts: string[]) => readFileSync(path(...parts), "utf8"),
    readJson: (...parts: string[]) => JSON.parse(readFileSync(path(...parts), "utf8")),
    /** Objects are written as JSON. */
    write(name: string, content: string | object) {
      mkdirSync(dirname(path(name)), { recursive: true })
      writeFileSync(path(name), typeof content === "string" ? content : JSON.stringify(content))
    },
  }
}

export function readRecords(path = getStateDatabasePath()) {
  const database = new DatabaseSync(path, { readOnly: true })
  const row = database.prepare("SELECT install_records_json AS text FROM installed_plugin_index").get()
  database.close()
  return JSON.parse(String(row?.text ?? "{}"))
}
