import { linkGatewayPeer } from "../files/link-gateway-peer.ts"
import { findManagedPlugin, managedIdsOf } from "../managed-plugins.ts"
import { buildInstallRecord } from "./install-record.ts"
import { deleteInstallRecords, upsertInstallRecords } from "./store-records.ts"

/** Records that Tessro has installed a plug-in, so that the gateway may run it. Returns whether that succeeded. */
export function trustInstalledPlugin(managedId: string, directory: string): boolean {
  const built = buildInstallRecord(managedId, directory)
  if (!built) return false
  if (!linkGatewayPeer(directory)) {
    removeManagedInstallRecords(managedId)
    return false
  }
  const { pluginId, record } = built
  const staleIds = managedIds(managedId).filter(id => id !== pluginId)
  return upsertInstallRecords({ [pluginId]: record }, staleIds).ok
}

export function removeManagedInstallRecords(managedId: string): boolean {
  const ids = managedIds(managedId)
  return ids.length > 0 && deleteInstallRecords(ids).ok
}

function managedIds(managedId: string): string[] {
  const plugin = findManagedPlugin(managedId)
  return plugin ? managedIdsOf(plugin) : []
}
