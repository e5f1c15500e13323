import type { JsonObject } from "../../../../common/plain-object.ts"
import { getPackagePluginCatalog, type PackagePluginCatalog } from "./package-catalog.ts"
import { enablePluginEntry, removePluginRegistrations } from "./registrations.ts"

export interface AuthPluginIds {
  canonicalPluginId: string
  /** The ids that the same plug-in has in other versions of the gateway. */
  stalePluginIds: string[]
}

const separatePluginId = "minimax-portal-auth"

/**
 * In older gateways, the sign-in of MiniMax is a separate plug-in. In newer ones it is part of the provider's plug-in.
 */
export function resolveMiniMaxPluginIds(
  { manifestsById }: Pick<PackagePluginCatalog, "manifestsById"> = getPackagePluginCatalog(),
): AuthPluginIds & { mergedPlugin: boolean } {
  const provider = manifestsById.get("minimax")
  const isMerged =
    provider?.providers.includes("minimax-portal") ||
    provider?.legacyPluginIds.includes(separatePluginId) ||
    false
  const canonicalPluginId = isMerged ? "minimax" : separatePluginId
  const plugins = [isMerged ? provider : undefined, manifestsById.get(separatePluginId)]
  const ids = plugins.flatMap(plugin => (plugin ? [plugin.id, ...plugin.legacyPluginIds] : []))
  const stale = new Set([separatePluginId, "minimax", ...ids])
  stale.delete(canonicalPluginId)
  return { canonicalPluginId, stalePluginIds: [...stale], mergedPlugin: isMerged }
}

export function getAuthPluginIds(provider: string): AuthPluginIds {
  return provider === "minimax-portal"
    ? resolveMiniMaxPluginIds()
    : { canonicalPluginId: `${provider}-auth`, stalePluginIds: [] }
}

/** Enables and allows the plug-in through which a provider signs in, under its current id alone. */
export function registerProviderAuthPlugin(config: JsonObject, provider: string): void {
  const { canonicalPluginId, stalePluginIds } = getAuthPluginIds(provider)
  enablePluginEntry(config, canonicalPluginId)
  removePluginRegistrations(config, stalePluginIds)
}
