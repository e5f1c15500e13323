/*
 * Makes `brantlix` resolvable from a plug-in's folder by pointing `node_modules/brantlix` there at
 * the running package. The plug-in's own package.json decides whether a link is needed; if so, the
 * target is checked, `node_modules` is prepared, and an entry already at that place is kept,
 * replaced or refused. Refusals come back as a reason string and file system errors as exceptions,
 * and both end as a logged warning and `false`.
 */
import { mkdirSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { getBrantlixPackageRealDir } from "../../config/paths.ts"
import { entryAt } from "./entry-at.ts"
import { toLongPath } from "./long-path.ts"
import { readObject } from "./read-object.ts"
import { canonicalPathKey } from "./real-path.ts"
import { removeTreeSafely } from "./remove-tree.ts"

/**
 * Links the gateway's package into a plug-in, wherever the package currently is. Returns whether the plug-in can find
 * it, or doesn't need it.
 */
export function linkGatewayPeer(directory: string): boolean {
  let needsPeer: boolean
  try {
    needsPeer = declaresGatewayPeer(directory)
  } catch {
    // `readObject` throws if package.json can't be read or holds no object. That counts as a
    // failure, but without a warning.
    return false
  }
  if (!needsPeer) return true
  try {
    const reason = link(directory)
    if (reason) logger.warn(`[plugin] ${reason}`)
    return !reason
  } catch (error) {
    logger.warn(`[plugin] Failed to link Brantlix peer for ${directory}:`, error)
    return false
  }
}

function declaresGatewayPeer(directory: string): boolean {
  const { peerDependencies } = readPackage(directory)
  return isPlainObject(peerDependencies) && typeof peerDependencies.brantlix === "string"
}

/** Returns the reason if the link can't be created. */
function link(directory: string): string | undefined {
  const target = getBrantlixPackageRealDir()
  if (!entryAt(join(target, "package.json"))) {
    return `Cannot link Brantlix peer for ${directory}: runtime package missing at ${target}`
  }
  const modules = join(directory, "node_modules")
  if (!entryAt(modules)) mkdirSync(toLongPath(modules))
  // Looked up again because the entry may have been there before as a file or a link. The peer is
  // only written into a real folder.
  if (!entryAt(modules)?.isDirectory()) {
    return `Cannot link Brantlix peer because ${modules} is not a real directory`
  }

  const path = join(modules, "brantlix")
  // Evaluated before and after linking. If nothing is at `path` yet, its key is just the resolved
  // path, which differs from the target's.
  const leadsThere = () => canonicalPathKey(path) === canonicalPathKey(target)
  if (leadsThere()) return undefined
  // Finds a broken link, too.
  const present = entryAt(path)
  // A real folder is only replaced if its package.json names `brantlix`, as a copied package does.
  // A file or a link goes without this check, as removing a link leaves its target alone.
  if (present?.isDirectory() && !isGatewayPackage(path)) {
    return `Cannot replace non-Brantlix peer directory at ${path}`
  }
  if (present) removeTreeSafely(path)
  // Windows lets ordinary users create junctions, whereas symbolic links to folders need a
  // privilege or developer mode there.
  symlinkSync(toLongPath(target), toLongPath(path), process.platform === "win32" ? "junction" : "dir")
  if (!leadsThere()) return `Brantlix peer link audit failed after creating ${path}`
  logger.info(`[plugin] Linked Brantlix peer: ${path} -> ${target}`)
  return undefined
}

function isGatewayPackage(directory: string): boolean {
  try {
    return readPackage(directory).name === "brantlix"
  } catch {
    return false
  }
}

const readPackage = (directory: string) => readObject(join(directory, "package.json"))
