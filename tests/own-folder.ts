import { subscribe } from "node:diagnostics_channel"
import { mkdirSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, afterEach, beforeEach } from "vitest"
import { endProcesses } from "./kill-processes.ts"

/**
 * Each test file has a temporary folder of its own, and each test one in there. They name the owner of every process:
 * what a test started in a home that it made ends with the test, and all the rest with the file, also after a time-out.
 */
const folder = join(tmpdir(), `tests-${process.ppid}-${process.env.VITEST_POOL_ID}`)

function clear() {
  endProcesses(`${folder}/`)
  rmSync(folder, { recursive: true, force: true, maxRetries: 50 })
}

/** The slash keeps one name from being the beginning of another. */
function use(path: string) {
  mkdirSync(path, { recursive: true })
  process.env.TMPDIR = `${path}/`
}

// The file before this one may have failed before it had any hook.
clear()
use(folder)
// The home of whoever types "npm test" stays as it is: the gateway's log there would tell of the tests' errors.
process.env.HOME = folder
afterAll(clear)

let count = 0
let hasStarted = false
subscribe("child_process", () => {
  hasStarted = true
})

beforeEach(() => {
  count += 1
  hasStarted = false
  use(join(folder, String(count)))
})
afterEach(() => {
  if (hasStarted) endProcesses(`HOME=${process.env.TMPDIR}`)
  process.env.TMPDIR = `${folder}/`
})
