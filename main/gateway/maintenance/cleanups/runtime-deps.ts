import { existsSync } from "node:fs"
import { readdir, readlink, rm } from "node:fs/promises"
import { join, resolve } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { logger } from "../../../core/logger.ts"
import { getBrantlixHome, getBrantlixPackageDir, getBrantlixPackageRealDir } from "../../config/paths.ts"
import type { CleanupResult } from "./cleanup-result.ts"

const maxLinks = 5000
/**
 * Finds `/opt/old/node_modules/.pnpm/brantlix@2026.6.5/node_modules/brantlix/dist`, but not
 * `/opt/node_modules/brantlix-notes`.
 */
const gatewayPackage = /\/node_modules(?:\/\.pnpm\/[^/]+\/node_modules)?\/brantlix(?:\/|$)/

export const getRuntimeDepsDir = () => join(getBrantlixHome(), "plugin-runtime-deps")

/**
 * Removes the dependencies that older gateways stored for their plug-ins, if they still link into another gateway's
 * package. Asynchronous, since there can be a hundred thousand files, and the window mustn't freeze.
 */
export async function cleanStalePluginRuntimeDeps(): Promise<CleanupResult> {
  const folder = getRuntimeDepsDir()
  const result: CleanupResult = { removed: [], examined: 0, failed: 0 }
  if (!existsSync(folder)) return result
  const entries = await readdir(folder, { withFileTypes: true }).catch(error => {
    logger.warn(`[plugin-runtime-deps-cleanup] Failed to list ${folder}:`, error)
    result.failed++
    return []
  })

  const current = [resolve(getBrantlixPackageDir()), getBrantlixPackageRealDir()]
  for (const entry of entries) {
    if (!entry.isDirectory() || !entry.name.startsWith("brantlix-")) continue
    const path = join(folder, entry.name)
    const { stale, examined } = await isStaleRuntimeDepsRoot(path, current)
    result.examined += examined
    if (!stale) continue
    try {
      await rm(path, { recursive: true, force: true })
      result.removed.push(entry.name)
    } catch (error) {
      logger.warn(`[plugin-runtime-deps-cleanup] Failed to remove ${path}:`, error)
      result.failed++
    }
  }
  if (result.removed.length) {
    logger.info(
      `[plugin-runtime-deps-cleanup] Removed ${result.removed.length} stale Brantlix runtime cache root(s): ` +
        result.removed.join(", "),
    )
  }
  return result
}

/** Looks for a link in the tree that leads into a gateway package other than the current one. */
async function isStaleRuntimeDepsRoot(root: string, currentPackageDirs: string[]) {
  const folders = [root]
  let examined = 0
  for (let folder = folders.pop(); folder; folder = folders.pop()) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) folders.push(path)
      if (!entry.isSymbolicLink()) continue
      if (examined === maxLinks) return { stale: false, examined }
      examined++
      const link = await readlink(path).catch(() => undefined)
      if (link === undefined) continue
      const target = resolve(folder, link)
      const isOfGateway = gatewayPackage.test(target.replaceAll("\\", "/"))
      if (isOfGateway && !currentPackageDirs.some(current => isPathInside(target, current)))
        return { stale: true, examined }
    }
  }
  return { stale: false, examined }
}
