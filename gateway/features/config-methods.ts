import { createHash } from "node:crypto"
import { readConfigText, refreshConfig } from "../config/config.ts"
import { isObject, parseConfig } from "../config/parse-json.ts"
import { findRefusedKeys } from "../config/refused-keys.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { log } from "../core/log.ts"
import { configFile } from "../core/paths.ts"
import { optionalText, type Params, textParam } from "../server/methods.ts"
import type { Feature } from "./feature.ts"

type Settings = Record<string, unknown>

export const configMethods: Feature = {
  name: "settings",
  methods: {
    "config.get": () => ({ hash: hashOf(readConfigText()) }),
    "config.patch": patchConfig,
  },
}

const hashOf = (text = "") => createHash("sha256").update(text).digest("hex")

/** Merges a change into the configuration file, unless that has changed since the client has read it. */
function patchConfig(params: Params) {
  const patch = patchIn(textParam(params, "raw"))
  const baseHash = textParam(params, "baseHash")
  const note = optionalText(params, "note")
  const [refused] = findRefusedKeys(patch)
  if (refused) throw new Error(`The settings can't have the key "${refused.join(".")}"`)

  const before = readConfigText()
  const isUnchanged = () => readConfigText() === before
  const isWritten =
    hashOf(before) === baseHash &&
    replacePrivateFile(configFile(), JSON.stringify(merge(settingsIn(before), patch), null, 2), isUnchanged)
  if (!isWritten) throw new Error("The settings have changed in the meantime. Read them again and retry.")
  log.info(`Settings changed: ${JSON.stringify(note ?? Object.keys(patch))}`)
  refreshConfig(true)
}

function patchIn(raw: string): Settings {
  try {
    return parseConfig(raw)
  } catch (error) {
    throw new Error(`invalid params: "raw" is no JSON object, ${(error as Error).message}`)
  }
}

function settingsIn(text = "{}"): Settings {
  try {
    const settings = parseConfig(text)
    // `plugins` can be just a list of folders, which would be lost in a merge with the fields of the long form.
    return Array.isArray(settings.plugins) ? { ...settings, plugins: { load: settings.plugins } } : settings
  } catch (error) {
    throw new Error(`${configFile()} cannot be read, ${(error as Error).message}`)
  }
}

/** Merges objects recursively. Any other value replaces the old one. */
function merge(base: unknown, patch: Settings): Settings {
  const old = isObject(base) ? base : {}
  const changed = Object.entries(patch).map(([key, value]) => [
    key,
    isObject(value) ? merge(Object.hasOwn(old, key) ? old[key] : undefined, value) : value,
  ])
  return { ...old, ...Object.fromEntries(changed) }
}
