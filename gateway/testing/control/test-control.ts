import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

/** What a test can make this program do, told in the file that BRANTLIX_TEST_CONTROL names. */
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
  /** Moves the clock of tasks and dreams, also while the program runs. */
  clockOffsetMs?: number
  events?: { event: string; payload?: object }[]
  /** In place of the model: the steps of each run, the last list again and again. */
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

/** Looked at again at each use, so that a test can change its mind; {} outside tests. */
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
    // Half written: the next use reads it whole.
  }
  return last
}

/** Waits for the test: a file beside the control file tells it so, and its removal lets this go on. */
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
