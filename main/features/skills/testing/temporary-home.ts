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

/** For tests: a home folder of its own for each test of a file. Paths are told from there. */
export function temporaryHome() {
  let home = ""
  beforeEach(() => {
    home = realpathSync(mkdtempSync(join(tmpdir(), "skills-")))
    vi.stubEnv("HOME", home)
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true, force: true })
  })
  const path = (...parts: string[]) => join(home, ...parts)
  return {
    path,
    has: (name: string) => existsSync(path(name)),
    read: (name: string) => readFileSync(path(name), "utf8"),
    readJson: (name: string) => JSON.parse(readFileSync(path(name), "utf8")),
    /** Objects are written as JSON. */
    write(name: string, content: string | object) {
      mkdirSync(dirname(path(name)), { recursive: true })
      writeFileSync(path(name), typeof content === "string" ? content : JSON.stringify(content))
    },
  }
}
