import { copyFileSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { unusedPath } from "../../core/files/unused-path.ts"
import { writeFileAtomicSync } from "../../core/files/write-file-atomic.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { getBrantlixStateDir } from "../config/paths.ts"
import { listManagedPluginIds } from "../plugins/managed-plugins.ts"
import { readTrustedInstallRecords } from "./trusted-records.ts"

export interface InstallIndexRepair {
  status: "unchanged" | "updated" | "invalid" | "failed"
  removedPluginIds: string[]
  backupPath?: string
  /** Why the repair failed. */
  error?: unknown
}

export const getLegacyInstallIndexPath = () => join(getBrantlixStateDir(), "plugins", "installs.json")

/** Removes managed plug-ins from the file in which older gateways listed them, if the database has them by now. */
export function repairLegacyPluginInstallIndex(): InstallIndexRepair {
  const path = getLegacyInstallIndexPath()
  const removedPluginIds: string[] = []
  try {
    const index = parseJsonObject(readFileSync(path, "utf8"))
    if (!index) return { status: "invalid", removedPluginIds }
    const trusted = readTrustedInstallRecords()
    const known = listManagedPluginIds().filter(id => Object.hasOwn(trusted, id))
    const isKnown = (id: unknown) => known.includes(id as string)
    removedPluginIds.push(...new Set(removeEntries(index, isKnown).sort()))
    if (!removedPluginIds.length) return { status: "unchanged", removedPluginIds }

    const backupPath = unusedPath(`${path}.tessro-backup`)
    copyFileSync(path, backupPath)
    writeFileAtomicSync(path, `${JSON.stringify(index, null, 2)}\n`)
    return { status: "updated", removedPluginIds, backupPath }
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT" && !removedPluginIds.length
    return { status: isMissing ? "unchanged" : "failed", removedPluginIds, ...(!isMissing && { error }) }
  }
}

/** Returns the ids of the removed plug-ins. */
function removeEntries(index: JsonObject, isKnown: (id: unknown) => boolean): string[] {
  const records = [index.installRecords, index.records].find(isPlainObject) ?? {}
  const removed = Object.keys(records).filter(isKnown)
  for (const id of removed) delete records[id]
  if (Array.isArray(index.plugins)) {
    const isRemoved = (plugin: unknown) => isPlainObject(plugin) && isKnown(plugin.pluginId)
    removed.push(...index.plugins.filter(isRemoved).map(plugin => plugin.pluginId))
    index.plugins = index.plugins.filter(plugin => !isRemoved(plugin))
  }
  return removed
}
