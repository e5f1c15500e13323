import type { JsonObject } from "../../../common/plain-object.ts"
import { listInstalledExtensionPluginIds, listLoadPathPluginIds } from "../plugins/catalog/installed-ids.ts"
import { unfoldPluginList } from "../plugins/catalog/registrations.ts"
import { fillAt, listAt, setAt, valueAt } from "./object-path.ts"
import { gatewayMeetsVersionBaseline } from "./package-status.ts"

const searchPlugin = "tessro-doubao-search"

/**
 * Lets the agents fetch from the reserved address ranges to which some proxies resolve names (fake IPs). For other
 * versions of the gateway: the shipped one ignores these settings. Returns whether something changed.
 */
export function ensureWebFetchSsrfDefaults(config: JsonObject): boolean {
  const path = "tools.web.fetch.ssrfPolicy"
  const hasFilled = fillAt(config, `${path}.allowRfc2544BenchmarkRange`, true)
  if (gatewayMeetsVersionBaseline()) {
    return fillAt(config, `${path}.allowIpv6UniqueLocalRange`, true) || hasFilled
  }
  // Older gateways reject a configuration with this key.
  const policy = valueAt(config, path) as JsonObject
  const hadUnknownKey = "allowIpv6UniqueLocalRange" in policy
  delete policy.allowIpv6UniqueLocalRange
  return hasFilled || hadUnknownKey
}

/**
 * Enables the agents' web search, and Tessro's plug-in for it, which is used unless the user has chosen another
 * provider. For other versions of the gateway: the shipped one has no web search. Returns whether something changed.
 */
export function ensureWebSearchDefaults(config: JsonObject): boolean {
  const changes = [setSearchProvider(config), allowSearchPlugin(config)]
  return changes.includes(true)
}

function setSearchProvider(config: JsonObject): boolean {
  const path = "tools.web.search.provider"
  const provider = valueAt(config, path)
  const hasProvider = typeof provider === "string" && provider.trim() !== ""
  if (!hasProvider) setAt(config, path, "tessro-doubao")
  return fillAt(config, "tools.web.search.enabled", true) || !hasProvider
}

function allowSearchPlugin(config: JsonObject): boolean {
  unfoldPluginList(config)
  let hasChanged = fillAt(config, "plugins.enabled", true)

  // Without a list, all plug-ins were allowed, so a new list has to include those that the user has installed.
  const present = listLoadPathPluginIds(config).union(listInstalledExtensionPluginIds())
  if (fillAt(config, "plugins.allow", [...present])) hasChanged = true
  const allowed = listAt(config, "plugins.allow")
  if (!allowed.includes(searchPlugin)) {
    setAt(config, "plugins.allow", [...allowed, searchPlugin])
    hasChanged = true
  }
  const enabledPath = `plugins.entries.${searchPlugin}.enabled`
  if (valueAt(config, enabledPath) !== true) {
    setAt(config, enabledPath, true)
    hasChanged = true
  }
  return hasChanged
}
