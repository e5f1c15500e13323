import { logger } from "../../../core/logger.ts"
import { entryAt } from "../files/entry-at.ts"
import { removeTreeSafely } from "../files/remove-tree.ts"
import { getInstalledPluginsDir, getPluginDir } from "../plugin-folder.ts"
import { finishInterruptedSwaps } from "./swap-folder.ts"

/** These channels used to be plug-ins, and are now part of the gateway. */
const builtIn = ["telegram"]

/** Cleans up the folder of the installed plug-ins, whatever is configured. */
export function cleanPluginsFolder(): void {
  finishInterruptedSwaps(getInstalledPluginsDir())
  removeStaleBuiltinExtensions()
}

function removeStaleBuiltinExtensions(): void {
  for (const name of builtIn) {
    const directory = getPluginDir(name)
    if (!entryAt(directory)) continue
    logger.info(`[plugin] Removing stale built-in extension copy: ${name}`)
    try {
      removeTreeSafely(directory)
    } catch (error) {
      logger.warn(`[plugin] Failed to remove stale extension ${name}:`, error)
    }
  }
}
