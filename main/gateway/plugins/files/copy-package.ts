import { existsSync, mkdirSync } from "node:fs"
import { dirname, join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { copyTreeSync } from "./copy-tree.ts"
import { toLongPath } from "./long-path.ts"
import { readObjectIfAny } from "./read-object.ts"
import { resolveRealPath } from "./real-path.ts"

/** Some packages list these as dependencies, though only their developers need them. */
const developmentTools = ["typescript", "playwright-core"]

/**
 * Copies a plug-in from the project's own packages, with its dependencies: outside the project it wouldn't find them.
 */
export function copyPackageWithDeps(packagePath: string, target: string, packageName: string): void {
  const source = realPathOf(packagePath)
  copyTreeSync(source, target)
  const peers = keysOf(readPackage(source).peerDependencies)
  const dependencies = findDependencies(source, new Set([...developmentTools, ...peers, packageName]))
  for (const [name, directory] of dependencies) {
    const copy = join(target, "node_modules", name)
    mkdirSync(toLongPath(dirname(copy)), { recursive: true })
    copyTreeSync(directory, copy)
  }
  logger.info(`[plugin] Copied ${dependencies.size} deps for ${packageName}`)
}

/** Searches breadth-first: of several packages with the same name, the nearest is used. */
function findDependencies(packageDir: string, skipped: ReadonlySet<string>): Map<string, string> {
  const found = new Map<string, string>()
  const waiting = [packageDir]
  for (const directory of waiting) {
    const { dependencies, optionalDependencies } = readPackage(directory)
    for (const name of [...keysOf(dependencies), ...keysOf(optionalDependencies)]) {
      if (skipped.has(name) || name.startsWith("@types/") || found.has(name)) continue
      const dependency = findPackage(name, directory)
      if (!dependency) continue
      found.set(name, dependency)
      waiting.push(dependency)
    }
  }
  return found
}

/** Searches as Node does: in the `node_modules` of the folder itself and of each one above it. */
function findPackage(name: string, from: string): string | undefined {
  for (let folder = from; ; folder = dirname(folder)) {
    const path = join(folder, "node_modules", name)
    if (existsSync(toLongPath(join(path, "package.json")))) return realPathOf(path)
    if (folder === dirname(folder)) return undefined
  }
}

function realPathOf(path: string): string {
  try {
    return resolveRealPath(path)
  } catch (cause) {
    throw new Error(`Cannot resolve real path for ${path}`, { cause })
  }
}

const readPackage = (directory: string) => readObjectIfAny(join(directory, "package.json")) ?? {}

const keysOf = (value: unknown) => (isPlainObject(value) ? Object.keys(value) : [])
