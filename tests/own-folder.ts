import { subscribe } from "node:diagnostics_channel"
import { mkdirSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, afterEach, beforeEach } from "vitest"
import { endProcesses } from "./kill-processes.ts"

/**
 * Gives each test file a temporary folder, and each test one in there. They name the owner of every process: what a
 * test has started in its own home is killed after the test, and all the rest after the file, even after a timeout.
 */
const folder = join(tmpdir(), `tests-${process.ppid}-${process.env.VITEST_POOL_ID}`)

function clear() {
  endProcesses(`${folder}/`)
  rmSync(folder, { recursive: true, force: true, maxRetries: 50 })
}

/** The slash prevents one path from being the beginning of another. */
function use(path: string) {
  mkdirSync(path, { recursive: true })
  process.env.TMPDIR = `${path}/`
}

// The previous file may have failed before it had any hook.
clear()
use(folder)
// Protects the home of the user who types "npm test": the gateway's log there would contain the tests' errors.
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
