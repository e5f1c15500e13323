import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, vi } from "vitest"

/** Creates a home folder for each test of a file. Paths are relative to it. */
export function temporaryHome() {
  let home = ""
  beforeEach(() => {
    home = realpathSync(mkdtempSync(join(tmpdir(), "tessro-test-")))
    // Restored here and not after the test: work that the test has left in the background must never see the real home.
    vi.unstubAllEnvs()
    vi.stubEnv("HOME", home)
    vi.stubEnv("BRANTLIX_STATE_DIR", "")
  })
  afterEach(() => rmSync(home, { recursive: true, force: true, maxRetries: 3 }))
  const path = (...parts: string[]) => join(home, ...parts)
  return {
    path,
    has: (name: string) => existsSync(path(name)),
    read: (name: string) => readFileSync(path(name), "utf8"),
    readJson: (name: string) => JSON.parse(readFileSync(path(name), "utf8")),
    /** Writes an object as JSON. */
    write(name: string, content: string | Buffer | object) {
      mkdirSync(dirname(path(name)), { recursive: true })
      const isRaw = typeof content === "string" || Buffer.isBuffer(content)
      writeFileSync(path(name), isRaw ? content : JSON.stringify(content))
    },
  }
}
