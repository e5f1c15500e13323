import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { withConfigLock } from "../../config/config-lock.ts"
import { updateJsonFile } from "../../config/json-files.ts"
import { getBrantlixConfigPath } from "../../config/paths.ts"
import { listManagedPluginIds } from "../managed-plugins.ts"

/** Removes the install records that older versions stored in the configuration. Returns false if that fails. */
export async function removeLegacyConfigInstallMetadata(): Promise<boolean> {
  let removed: string[] = []
  try {
    await withConfigLock(() =>
      updateJsonFile(getBrantlixConfigPath(), config => {
        removed = removeInstalls(config)
        return removed.length ? config : undefined
      }),
    )
  } catch (error) {
    logger.warn("[plugin] Failed to remove legacy trusted install metadata:", error)
    return false
  }
  if (removed.length) {
    logger.info(`[plugin] Removed legacy config install metadata for: ${removed.join(", ")}`)
  }
  return true
}

function removeInstalls({ plugins }: JsonObject): string[] {
  if (!isPlainObject(plugins) || !isPlainObject(plugins.installs)) return []
  const { installs } = plugins
  const present = listManagedPluginIds().filter(id => Object.hasOwn(installs, id))
  for (const id of present) delete installs[id]
  if (present.length && !Object.keys(installs).length) delete plugins.installs
  return present
}
