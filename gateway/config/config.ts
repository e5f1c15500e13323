import { statSync } from "node:fs"
import { editJsonFile, readTextIfExists } from "../core/files/edit-json-file.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { log } from "../core/log.ts"
import { configFile } from "../core/paths.ts"
import { parseConfig } from "./parse-json.ts"
import { findRefusedKeys } from "./refused-keys.ts"
import { type Config, configSchema } from "./schema.ts"

export type { Config, ModelChoice, ModelEntry, ProviderEntry } from "./schema.ts"

let config: Config = {}
let fileVersion = ""
/**
 * The text from which the current configuration was read. Undefined without a configuration file, and if the last good copy
 * is used.
 */
let goodText: string | undefined
const listeners = new Set<(config: Config) => void>()

/** Returns the current configuration. It changes while the gateway runs, so don't cache it. */
export const currentConfig = () => config

/** Subscribes to changes. The returned function unsubscribes. */
export function onConfigChange(listener: (config: Config) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const lastGoodFile = () => `${configFile()}.last-good`

/** Returns the text of the configuration file, or undefined if there is none. */
export const readConfigText = () => readTextIfExists(configFile())

/**
 * Reads the configuration at the start. Falls back to the last good copy if the file can't be read: `fault` is the reason.
 */
export function loadConfig(): { raw: Record<string, unknown>; fault?: string } {
  const found = readFileVersion()
  let raw: Record<string, unknown> = {}
  let fault: string | undefined
  try {
    const text = readConfigText()
    raw = parseConfig(text ?? "{}")
    goodText = text
  } catch (error) {
    fault = `${configFile()} cannot be read, ${(error as Error).message}`
    raw = readLastGood()
  }
  config = configSchema.parse(raw)
  fileVersion = found
  return { raw, fault }
}

function readLastGood() {
  try {
    return parseConfig(readTextIfExists(lastGoodFile()) ?? "{}")
  } catch {
    return {}
  }
}

/** Reloads the configuration if its file has changed. Keeps the current one if the file is missing or can't be read. */
export function refreshConfig(force = false) {
  const found = readFileVersion()
  if (found === "" || (found === fileVersion && !force)) return
  fileVersion = found
  try {
    const text = readConfigText()
    const raw = parseConfig(text ?? "{}")
    config = configSchema.parse(raw)
    for (const key of findRefusedKeys(raw))
      log.error(`The settings have the unrecognized key "${key.join(".")}"`)
    goodText = text
  } catch (error) {
    log.error(`${configFile()} could not be reloaded, ${(error as Error).message}`)
    return
  }
  for (const listener of listeners) listener(config)
}

/** Changes the configuration file. Throws if it can't be read. The change takes effect with the next `refreshConfig`. */
export const editConfig = (change: Parameters<typeof editJsonFile>[1]) =>
  editJsonFile(configFile(), change, parseConfig)

/** Stores a copy of the current configuration, for a start that finds the file corrupt. */
export function keepLastGood() {
  if (goodText !== undefined) replacePrivateFile(lastGoodFile(), goodText)
}

function readFileVersion() {
  const found = statSync(configFile(), { throwIfNoEntry: false })
  return found ? `${found.mtimeMs} ${found.size} ${found.ino}` : ""
}
