import { statSync } from "node:fs"
import { editJsonFile, readText } from "../core/files/edit-json-file.ts"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import { log } from "../core/log.ts"
import { configFile } from "../core/paths.ts"
import { parseSettings } from "./parse.ts"
import { findRefusedKeys } from "./refused-keys.ts"
import { type Config, configSchema } from "./schema.ts"

export type { Config, ModelChoice, ModelEntry, ProviderEntry } from "./schema.ts"

let config: Config = {}
let stamp = ""
/** The text that the configuration in force was read from. */
let goodText: string | undefined
const listeners = new Set<(config: Config) => void>()

/** The configuration in force. Ask anew each time: it changes while the program runs. */
export const currentConfig = () => config

/** The listener hears of every change until the returned function is called. */
export function onConfigChange(listener: (config: Config) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const lastGoodFile = () => `${configFile()}.last-good`

/** The text of the configuration, nothing when there is no file. */
export const readConfigText = () => readText(configFile())

/** A file that cannot be read is answered with the last good copy, and `fault` says why. */
export function loadConfig(): { raw: Record<string, unknown>; fault?: string } {
  const found = fileStamp()
  let raw: Record<string, unknown> = {}
  let fault: string | undefined
  try {
    const text = readConfigText()
    raw = parseSettings(text ?? "{}")
    goodText = text
  } catch (error) {
    fault = `${configFile()} cannot be read, ${(error as Error).message}`
    raw = readLastGood()
  }
  config = configSchema.parse(raw)
  stamp = found
  return { raw, fault }
}

function readLastGood() {
  try {
    return parseSettings(readText(lastGoodFile()) ?? "{}")
  } catch {
    return {}
  }
}

/** Reads the file again when it has changed. One that cannot be read leaves the settings in force. */
export function refreshConfig(force = false) {
  const found = fileStamp()
  if (found === "" || (found === stamp && !force)) return
  stamp = found
  try {
    const text = readConfigText()
    const raw = parseSettings(text ?? "{}")
    config = configSchema.parse(raw)
    for (const key of findRefusedKeys(raw))
      log.error(`The settings have the unrecognized key "${key.join(".")}"`)
    goodText = text
  } catch (error) {
    log.error(`${configFile()} was not taken over, ${(error as Error).message}`)
    return
  }
  for (const listener of listeners) listener(config)
}

/** Throws when the file cannot be read. What is changed comes into force with the next look at the file. */
export const editSettings = (change: Parameters<typeof editJsonFile>[1]) =>
  editJsonFile(configFile(), change, parseSettings)

/** A copy for a start that finds the file broken. */
export function keepLastGood() {
  if (goodText !== undefined) writeFileAtomic(lastGoodFile(), goodText)
}

function fileStamp() {
  const found = statSync(configFile(), { throwIfNoEntry: false })
  return found ? `${found.mtimeMs} ${found.size} ${found.ino}` : ""
}
