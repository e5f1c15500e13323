/*
 * Copies a plug-in folder to a target, then fills the copy's `node_modules` with the shared
 * packages that its manifest names. Those come from `.shared/node_modules` beside the source
 * folder. Each listed package is checked first, from its folder down to the name and version in
 * its package.json, and none of them is copied until all have passed. A failed check throws an
 * error that names the package, at a point where the plug-in itself is already copied.
 */
import { mkdirSync, readFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { copyTreeSync } from "./copy-tree.ts"
import { entryAt } from "./entry-at.ts"
import { toLongPath } from "./long-path.ts"
import { isStrictlyInside, resolveRealPath } from "./real-path.ts"
import { removeTreeSafely } from "./remove-tree.ts"
import { readSharedDepsManifest, sharedDepPath, sharedDepsManifest } from "./shared-deps-manifest.ts"

/** Copies a shipped plug-in, and also copies into it the packages that it shares with others. */
export function copyPluginWithSharedDeps(source: string, target: string): void {
  copyTreeSync(source, target)
  const manifest = join(source, sharedDepsManifest)
  if (!entryAt(manifest)) return
  const sharedRoot = join(dirname(source), ".shared", "node_modules")
  const targetRoot = join(target, "node_modules")
  // The checks run inside this `map`, so one bad package stops everything before the loop below
  // replaces anything.
  const copies = readSharedDepsManifest(manifest).packages.map(name => {
    const copy = { from: sharedDepPath(sharedRoot, name), to: sharedDepPath(targetRoot, name) }
    checkSharedDep(name, copy.from, sharedRoot)
    return copy
  })
  for (const { from, to } of copies) {
    // The plug-in's own tree may have brought a package of this name, and merging the two would
    // leave its old files among the new ones.
    removeTreeSafely(to)
    mkdirSync(toLongPath(dirname(to)), { recursive: true })
    copyTreeSync(from, to)
  }
}

function checkSharedDep(name: string, source: string, sharedRoot: string): void {
  const folder = entryAt(source)
  if (!folder) throw new Error(`Shared dependency source is missing for ${name}`)
  if (!folder.isDirectory()) {
    throw new Error(`Shared dependency source must be a normal directory for ${name}`)
  }
  const [realRoot, realSource] = attempt(`Cannot resolve shared dependency source for ${name}`, () => [
    resolveRealPath(sharedRoot),
    resolveRealPath(source),
  ])
  if (!isStrictlyInside(realRoot, realSource)) {
    throw new Error(`Shared dependency source resolves outside the shared root: ${name}`)
  }
  checkPackage(name, join(source, "package.json"))
}

function checkPackage(name: string, path: string): void {
  const what = "Shared dependency package.json"
  const file = entryAt(path)
  if (!file) throw new Error(`${what} is missing for ${name}`)
  if (!file.isFile()) throw new Error(`${what} must be a normal file for ${name}`)
  const manifest = attempt(`Failed to parse shared dependency package.json for ${name}`, () =>
    parseJson(readFileSync(toLongPath(path), "utf8")),
  )
  if (!isPlainObject(manifest)) throw new Error(`${what} must contain an object for ${name}`)
  if (manifest.name !== name) throw new Error(`${what} name must match ${name}`)
  if (typeof manifest.version !== "string" || !manifest.version.trim()) {
    throw new Error(`${what} version must be non-empty for ${name}`)
  }
}

function attempt<T>(message: string, action: () => T): T {
  try {
    return action()
  } catch (cause) {
    throw new Error(message, { cause })
  }
}
