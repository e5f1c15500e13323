import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

/** What a test can make the gateway do: the content of the control file, whose path is in `BRANTLIX_TEST_CONTROL`. */
export type TestControl = {
  challenge?: boolean
  starting?: number
  ready?: boolean
  silent?: boolean
  ignoreSigterm?: boolean
  unknownShutdown?: boolean
  restartInPlace?: boolean
  exitCode?: number
  methods?: Record<string, { delayMs?: number; hold?: string; error?: string; answer?: unknown }>
  refuseKeys?: string[]
  /** Milliseconds. Moves the clock of scheduled tasks and dreams, also while the program runs. */
  clockOffsetMs?: number
  events?: { event: string; payload?: object }[]
  /** Scripted replies in place of the model: the steps of each turn. The last turn repeats. */
  turns?: ScriptStep[][]
}

export type ScriptStep = {
  text?: string
  thought?: string
  tool?: { name: string; input: unknown }
  plan?: unknown
  waitMs?: number
  stall?: boolean
  hold?: string
  update?: Record<string, unknown>
  agent?: Record<string, unknown>
  error?: { message: string; code?: string }
  stop?: "length"
  exitAcp?: number
  repeat?: number
  steps?: ScriptStep[]
}

let last: TestControl = {}
let stamp = ""

/** Reads the control file, again whenever it has changed. Returns {} outside tests. */
export function testControl(): TestControl {
  const path = process.env.BRANTLIX_TEST_CONTROL
  if (!path) return {}
  try {
    const { mtimeMs, size, ino } = statSync(path)
    const found = `${mtimeMs} ${size} ${ino}`
    if (found === stamp) return last
    last = JSON.parse(readFileSync(path, "utf8")) as TestControl
    stamp = found
  } catch {
    // The test is just writing the file: the next call reads all of it.
  }
  return last
}

/**
 * Creates a file beside the control file, to show the test that this point is reached, and waits until the test removes
 * it.
 */
export async function hold(name: string, signal?: AbortSignal) {
  const file = `${process.env.BRANTLIX_TEST_CONTROL}.${name}`
  writeFileSync(file, "")
  try {
    while (existsSync(file)) {
      await wait(5)
      signal?.throwIfAborted()
    }
  } finally {
    rmSync(file, { force: true })
  }
}
