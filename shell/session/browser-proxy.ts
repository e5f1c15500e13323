import type { Connection } from "../browser/connect.ts"
import type { ProxyConfig } from "../types.ts"
import { openBrowserExtensionPage } from "../window/browser-extension.ts"
import type { ProxyLogins } from "./proxy-logins.ts"
import { type ProxyServers, readProxyRules } from "./proxy-rules.ts"

const usualPorts: Record<string, number> = { "http:": 80, "https:": 443, "socks:": 1080, "socks5:": 1080 }

const portOf = ({ port, protocol }: URL) => Number(port) || usualPorts[protocol]!

/** Removes logins and paths from the proxy URLs, since the browser doesn't support them. */
export function withoutLogins(config: ProxyConfig): ProxyConfig {
  if (config.mode === "direct") return { mode: "direct" }
  const rules = Object.entries(readProxyRules(config)).map(
    ([kind, { protocol, host }]) => `${kind}=${protocol}//${host}`,
  )
  const { proxyBypassRules } = config
  return { mode: config.mode, proxyRules: rules.join(";"), ...(proxyBypassRules && { proxyBypassRules }) }
}

/** Returns the logins in the proxy URLs. Leaves out SOCKS proxies, for which the browser supports none. */
export function loginsIn(config: ProxyConfig): ProxyLogins {
  const servers = config.mode === "direct" ? [] : Object.values<URL>({ ...readProxyRules(config) })
  return Object.fromEntries(
    servers
      .filter(({ protocol, username, password }) => /^http/.test(protocol) && (username || password))
      .map(url => [
        url.origin,
        { username: decodeURIComponent(url.username), password: decodeURIComponent(url.password) },
      ]),
  )
}

/** Sets the browser's proxy. It applies immediately, also to open pages. */
export async function setBrowserProxy(connection: Connection, config: ProxyConfig): Promise<void> {
  const page = await openBrowserExtensionPage(connection)
  try {
    await page.run(`(async () => {
      // chrome.proxy can be missing for a moment after the page has loaded.
      while (!chrome.proxy) await new Promise(resolve => setTimeout(resolve, 10))
      await chrome.proxy.settings.set({ value: ${JSON.stringify(settingFor(config))} })
    })()`)
  } finally {
    page.close()
  }
}

function settingFor(config: ProxyConfig) {
  if (config.mode === "direct") return { mode: "direct" }
  const { http, https }: ProxyServers = readProxyRules(config)
  const server = (url: URL | undefined) =>
    url && {
      scheme: url.protocol === "socks:" ? "socks5" : url.protocol.slice(0, -1),
      host: url.hostname.replace(/^\[(.*)\]$/, "$1"),
      port: portOf(url),
    }
  return {
    mode: "fixed_servers",
    rules: {
      proxyForHttp: server(http),
      proxyForHttps: server(https),
      bypassList: config.proxyBypassRules?.split(/[;,]/).filter(Boolean) ?? [],
    },
  }
}
