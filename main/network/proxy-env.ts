import { getAllSettings } from "../core/settings/settings-store.ts"
import { bypassedHosts, type ProxySettings, resolveProxySettings } from "./proxy-settings.ts"
import { withPort } from "./proxy-url.ts"

/**
 * Returns the proxy variables for a child process. Without a proxy, all of them are present but empty, so that none is
 * inherited.
 */
export function buildProxyEnv(settings: ProxySettings): Record<string, string> {
  const proxy = resolveProxySettings(settings)
  const variables = {
    HTTP_PROXY: withPort(proxy.httpProxy),
    HTTPS_PROXY: withPort(proxy.httpsProxy),
    ALL_PROXY: withPort(proxy.allProxy),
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

/** Returns the proxy variables for the current settings. */
export const currentProxyEnv = async () => buildProxyEnv(await getAllSettings())
