/*
 * Renames outdated plug-in ids and package names inside a copied plug-in's folder. Three steps
 * work on it in turn: the manifest's id, the names in package.json, and the `id` literals in the
 * entry files that package.json declares. They share one flag, which decides whether a failed read
 * or check is thrown with its context or passed over, so that the next step still runs. A file is
 * written only if something in it was renamed.
 */
import { existsSync, readFileSync } from "node:fs"
import { join, resolve } from "node:path"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { writeFileAtomicSync } from "../../../core/files/write-file-atomic.ts"
import { logger } from "../../../core/logger.ts"
import { declaredEntries, pluginManifest } from "../plugin-folder.ts"
import { toLongPath } from "./long-path.ts"
import { readObject } from "./read-object.ts"
import { isStrictlyInside, resolveRealPath } from "./real-path.ts"

/** Maps the plug-in ids of older versions to the current ones. */
const newPluginIds = { "wecom-brantlix-plugin": "wecom", "brantlix-lark": "feishu-brantlix-plugin" }
const newPackageNames = { "wecom-brantlix-plugin": "wecom" }

/**
 * Gives a copied plug-in its current id. Whatever can't be read or repaired stays as it is. Only throws if an entry
 * file can't be written.
 */
export function applyPluginFixups(directory: string): void {
  applyAll(directory, false)
}

/** Like `applyPluginFixups`, but throws if anything can't be read or repaired. */
export function applyPluginFixupsStrict(directory: string): void {
  applyAll(directory, true)
}

function applyAll(directory: string, isStrict: boolean): void {
  fixPluginManifestId(directory, isStrict)
  fixPluginPackageHints(directory, isStrict)
  patchPluginEntryIds(directory, isStrict)
}

function fixPluginManifestId(directory: string, isStrict: boolean): void {
  attempt(isStrict, `Failed to fix ${pluginManifest} in ${directory}`, () => {
    const manifest = readObject(join(directory, pluginManifest))
    // Only an exact match counts, so a manifest with a current id, an unrelated one or none is
    // left alone. The result is the pair of old and new id.
    const renamed = Object.entries(newPluginIds).find(([id]) => id === manifest.id)
    if (!renamed) return
    writeObject(directory, pluginManifest, { ...manifest, id: renamed[1] })
    logger.info(`[plugin] Fixed manifest ID: ${renamed.join(" → ")}`)
  })
}

function fixPluginPackageHints(directory: string, isStrict: boolean): void {
  attempt(isStrict, `Failed to fix package.json in ${directory}`, () => {
    const manifest = readObject(join(directory, "package.json"))
    // `renameIn` changes the object in place, so its earlier state is kept as text to tell whether
    // the file needs writing.
    const before = JSON.stringify(manifest)
    renameIn(manifest, "name")
    const { brantlix } = manifest
    if (isPlainObject(brantlix) && isPlainObject(brantlix.install)) {
      renameIn(brantlix.install, "npmSpec")
      renameIn(brantlix.install, "localPath")
    }
    if (JSON.stringify(manifest) === before) return
    writeObject(directory, "package.json", manifest)
    logger.info(`[plugin] Fixed package.json entry hints in ${directory}`)
  })
}

function renameIn(object: JsonObject, key: string): void {
  for (const [old, renamed] of Object.entries(newPackageNames)) {
    const text = object[key]
    // Given a string to look for, `replace` changes only the first occurrence.
    if (typeof text === "string") object[key] = text.replace(old, renamed)
  }
}

function patchPluginEntryIds(directory: string, isStrict: boolean): void {
  const entries = attempt(isStrict, `Failed to read package.json entries in ${directory}`, () =>
    declaredEntries(readObject(join(directory, "package.json"))),
  )
  // Without strict mode, an unreadable package.json simply means that there are no entries to
  // patch.
  for (const entry of entries ?? []) {
    const path = entryPath(directory, entry, isStrict)
    if (path) patchEntry(path, String(entry), isStrict)
  }
}

/** Returns undefined if the entry is to be skipped: files outside the plug-in's folder mustn't be changed for it. */
function entryPath(directory: string, entry: unknown, isStrict: boolean): string | undefined {
  const fail = (message: string) => {
    if (isStrict) throw new Error(message)
    return undefined
  }
  if (typeof entry !== "string" || !entry.trim()) {
    return fail(`Invalid declared plugin entry in package.json in ${directory}`)
  }
  // An absolute entry replaces `directory` here, and `..` can climb out of it, so the resolved
  // path is checked rather than the entry's text.
  const path = resolve(directory, entry)
  const outside = `Declared plugin entry is outside the copied target: ${entry}`
  if (!isStrictlyInside(directory, path)) return fail(outside)
  if (!existsSync(toLongPath(path))) return fail(`Declared plugin entry is missing: ${path}`)
  // A link in the folder can lead elsewhere, and the folder itself may be reached through one, so
  // both sides are compared by their real paths.
  return isStrictlyInside(resolveRealPath(directory), resolveRealPath(path)) ? path : fail(outside)
}

function patchEntry(path: string, entry: string, isStrict: boolean): void {
  const before = attempt(isStrict, `Failed to read declared plugin entry ${path}`, () =>
    readFileSync(toLongPath(path), "utf8"),
  )
  // An empty file gives an empty text and goes on. Only a failed read gives undefined.
  if (before === undefined) return
  let text = before
  for (const [old, renamed] of Object.entries(newPluginIds)) {
    // The quote that opens the id must also close it, and is kept along with the spacing: `id:
    // 'brantlix-lark'` becomes `id: 'feishu-brantlix-plugin'`. The word boundary keeps out keys
    // such as `guid`.
    const patched = text.replace(new RegExp(`(\\bid\\s*:\\s*)(["'])${old}\\2`, "g"), `$1$2${renamed}$2`)
    if (patched !== text) logger.info(`[plugin] Patched plugin ID in ${entry}: "${old}" → "${renamed}"`)
    text = patched
  }
  if (text === before) return
  try {
    writeFileAtomicSync(toLongPath(path), text)
  } catch (cause) {
    throw isStrict ? new Error(`Failed to write declared plugin entry ${path}`, { cause }) : cause
  }
}

function writeObject(directory: string, name: string, value: JsonObject): void {
  writeFileAtomicSync(toLongPath(join(directory, name)), `${JSON.stringify(value, null, 2)}\n`)
}

/** If the action fails, throws in strict mode, and otherwise returns undefined. */
function attempt<T>(isStrict: boolean, message: string, action: () => T): T | undefined {
  try {
    return action()
  } catch (cause) {
    if (isStrict) throw new Error(message, { cause })
    return undefined
  }
}
