import { readFileSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { toLongPath } from "./long-path.ts"

/**
 * The file in which a shipped plug-in lists the packages that it shares with others. There is one copy of them, beside
 * all plug-ins.
 */
export const sharedDepsManifest = "tessro.shared-deps.json"

export interface SharedDeps {
  schemaVersion: 1
  packages: string[]
}

export function readSharedDepsManifest(path: string): SharedDeps {
  let manifest: unknown
  try {
    manifest = parseJson(readFileSync(toLongPath(path), "utf8"))
  } catch (cause) {
    throw new Error(`Failed to parse ${sharedDepsManifest}`, { cause })
  }
  if (!isValid(manifest)) throw new Error(`Invalid ${sharedDepsManifest}`)
  manifest.packages.forEach(parseSharedDepPackageName)
  if (new Set(manifest.packages).size < manifest.packages.length) {
    throw new Error(`Invalid ${sharedDepsManifest}: packages must be unique`)
  }
  return { schemaVersion: 1, packages: manifest.packages.toSorted() }
}

function isValid(manifest: unknown): manifest is SharedDeps {
  return (
    isPlainObject(manifest) &&
    Object.keys(manifest).toSorted().join() === "packages,schemaVersion" &&
    manifest.schemaVersion === 1 &&
    Array.isArray(manifest.packages) &&
    manifest.packages.every(name => typeof name === "string")
  )
}

/** Returns the folders of a package's name. Throws if the name could lead anywhere else (path traversal). */
function parseSharedDepPackageName(name: string): string[] {
  const segments = name.split("/")
  const [first = "", ...rest] = segments
  const isScoped = first.startsWith("@")
  const parts = isScoped ? [first.slice(1), ...rest] : segments
  const isValidName =
    name.length <= 214 &&
    segments.length === (isScoped ? 2 : 1) &&
    parts.every(part => /^[a-z0-9][a-z0-9._~-]*$/.test(part))
  if (!isValidName) throw new Error(`Invalid shared dependency package name: ${name}`)
  return segments
}

export const sharedDepPath = (root: string, name: string) => join(root, ...parseSharedDepPackageName(name))
