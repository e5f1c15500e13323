import type { JsonObject } from "../../../core/plain-object.ts"
import { getPackagePluginCatalog, type PackagePluginCatalog } from "./package-catalog.ts"
import { enablePluginEntry, removePluginRegistrations } from "./registrations.ts"

export interface AuthPluginIds {
  canonicalPluginId: string
  /** Names that the same plug-in had in other versions of the gateway. */
  stalePluginIds: string[]
}

const separate = "minimax-portal-auth"

/** The sign-in of MiniMax is a plug-in of its own in older gateways, and part of the provider's in newer ones. */
export function resolveMiniMaxPluginIds(
  { manifestsById }: Pick<PackagePluginCatalog, "manifestsById"> = getPackagePluginCatalog(),
): AuthPluginIds & { mergedPlugin: boolean } {
  const provider = manifestsById.get("minimax")
  const isMerged =
    provider?.providers.includes("minimax-portal") || provider?.legacyPluginIds.includes(separate) || false
  const canonicalPluginId = isMerged ? "minimax" : separate
  const plugins = [isMerged ? provider : undefined, manifestsById.get(separate)]
  const ids = plugins.flatMap(plugin => (plugin ? [plugin.id, ...plugin.legacyPluginIds] : []))
  const stale = new Set([separate, "minimax", ...ids])
  stale.delete(canonicalPluginId)
  return { canonicalPluginId, stalePluginIds: [...stale], mergedPlugin: isMerged }
}

export function getAuthPluginIds(provider: string): AuthPluginIds {
  return provider === "minimax-portal"
    ? resolveMiniMaxPluginIds()
    : { canonicalPluginId: `${provider}-auth`, stalePluginIds: [] }
}

/** Allows and switches on the plug-in through which a provider signs in. */
export function registerProviderAuthPlugin(config: JsonObject, provider: string): void {
  const { canonicalPluginId, stalePluginIds } = getAuthPluginIds(provider)
  enablePluginEntry(config, canonicalPluginId)
  removePluginRegistrations(config, stalePluginIds)
}
