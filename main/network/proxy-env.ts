import { getAllSettings } from "../core/settings/settings-store.ts"
import { bypassedHosts, type ProxySettings, resolveProxySettings } from "./proxy-settings.ts"

/**
 * For the environment of a process of ours. Without a proxy all variables are there and empty, so that none is
 * inherited.
 */
export function buildProxyEnv(settings: ProxySettings): Record<string, string> {
  const proxy = resolveProxySettings(settings)
  const variables = {
    HTTP_PROXY: proxy.httpProxy,
    HTTPS_PROXY: proxy.httpsProxy,
    ALL_PROXY: proxy.allProxy,
    NO_PROXY: bypassedHosts(proxy).join(","),
  }
  return Object.fromEntries(
    Object.entries(variables).flatMap(([name, text]) => {
      const value = settings.proxyEnabled ? text : ""
      return [
        [name, value],
        [name.toLowerCase(), value],
      ]
    }),
  )
}

/** As the settings are now. */
export const currentProxyEnv = async () => buildProxyEnv(await getAllSettings())
