import { linkGatewayPeer } from "../files/link-gateway-peer.ts"
import { listManagedPluginIds, managedPlugins } from "../managed-plugins.ts"
import { getPluginDir } from "../plugin-folder.ts"
import type { InstallRecords } from "./install-index.ts"
import { buildInstallRecord } from "./install-record.ts"
import { deleteInstallRecords, upsertInstallRecords } from "./store-records.ts"

/** Makes the install records match the installed plug-ins, all in one step. Returns whether everything succeeded. */
export function syncInstallRecords(): boolean {
  const records: InstallRecords = {}
  let isLinked = true
  for (const { id } of managedPlugins) {
    const built = buildInstallRecord(id, getPluginDir(id))
    if (!built) continue
    if (linkGatewayPeer(getPluginDir(id))) records[id] = built.record
    else isLinked = false
  }
  const staleIds = listManagedPluginIds().filter(id => !Object.hasOwn(records, id))
  const hasRecords = Object.keys(records).length > 0
  const { ok } = hasRecords ? upsertInstallRecords(records, staleIds) : deleteInstallRecords(staleIds)
  return ok && isLinked
}
