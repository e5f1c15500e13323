import type { JsonObject } from "../../../common/plain-object.ts"
import { getAuthPluginIds, registerProviderAuthPlugin } from "../../gateway/plugins/catalog/auth-plugins.ts"
import { removePluginRegistrations } from "../../gateway/plugins/catalog/registrations.ts"

/** The providers to which the gateway signs in through a plug-in. */
const providersWithAuthPlugin = ["minimax-portal", "openai-codex"]

export function registerAuthPlugin(config: JsonObject, providerKey: string): void {
  if (providersWithAuthPlugin.includes(providerKey)) registerProviderAuthPlugin(config, providerKey)
}

export function removeAuthPlugin(config: JsonObject, providerKey: string): void {
  if (!providersWithAuthPlugin.includes(providerKey)) return
  const { canonicalPluginId, stalePluginIds } = getAuthPluginIds(providerKey)
  removePluginRegistrations(config, [canonicalPluginId, ...stalePluginIds])
}
