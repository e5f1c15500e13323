import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

/** What a test can make the gateway do: the content of the control file, whose path is in `BRANTLIX_TEST_CONTROL`. */
export type TestControl = {
  /** With false, the event `connect.challenge` isn't sent. */
  challenge?: boolean
  /** How many connect requests are rejected because the gateway is still starting. */
  starting?: number
  /** With false, the event `gateway.ready` isn't sent. */
  ready?: boolean
  /** Nothing is sent any more, as if the gateway hung. */
  silent?: boolean
  ignoreSigterm?: boolean
  /** Rejects the method `shutdown` as unknown. */
  unknownShutdown?: boolean
  /** Closes all connections and the port for two seconds. The process continues. */
  restartInPlace?: boolean
  /** Ends the gateway with this code as soon as it starts. */
  exitCode?: number
  /** What happens to the responses of a method, by its name. */
  methods?: Record<string, { delayMs?: number; hold?: string; error?: string; response?: unknown }>
  /** Further keys that the settings can't have, such as "agents.defaults". */
  refuseKeys?: string[]
  /** Milliseconds. Moves the clock of scheduled tasks and dreams, also while the gateway runs. */
  clockOffsetMs?: number
  /** Events to emit, once each. */
  events?: { event: string; payload?: object }[]
  /** Scripted replies in place of the model: the steps of each turn. The last turn repeats. */
  turns?: ScriptStep[][]
}

export type ScriptStep = {
  text?: string
  thought?: string
  tool?: { name: string; input: unknown }
  /** The input for the tool `plan`, or only its entries. */
  plan?: unknown
  waitMs?: number
  /** Waits until the run is aborted. */
  stall?: boolean
  /** Waits until the test removes a file: see `hold`. */
  hold?: string
  /** An update for the ACP client, relayed unchanged. */
  update?: Record<string, unknown>
  /** The payload of an `agent` event, relayed unchanged. */
  agent?: Record<string, unknown>
  error?: { message: string; code?: string }
  stop?: "length"
  /** Ends the ACP process with this code. */
  exitAcp?: number
  /** How many times `steps` are played. "{n}" in them becomes the number of the repetition. */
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
