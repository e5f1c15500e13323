import type { Connection } from "../browser/connect.ts"
import type { ProxyConfig } from "../types.ts"
import { openExtensionPage } from "../window/extension-page.ts"
import type { ProxyLogins } from "./proxy-logins.ts"
import { type ProxyServers, readProxyRules } from "./proxy-rules.ts"

const usualPorts: Record<string, number> = { "http:": 80, "https:": 443, "socks:": 1080, "socks5:": 1080 }

const portOf = ({ port, protocol }: URL) => Number(port) || usualPorts[protocol]!

/** The browser can do nothing with an address that has a login or a path. */
export function withoutLogins(config: ProxyConfig): ProxyConfig {
  if (config.mode === "direct") return { mode: "direct" }
  const rules = Object.entries(readProxyRules(config)).map(
    ([kind, { protocol, host }]) => `${kind}=${protocol}//${host}`,
  )
  const { proxyBypassRules } = config
  return { mode: config.mode, proxyRules: rules.join(";"), ...(proxyBypassRules && { proxyBypassRules }) }
}

/** For a SOCKS proxy the browser knows none. */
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

/** Holds at once, also for pages that are open already. */
export async function setBrowserProxy(connection: Connection, config: ProxyConfig): Promise<void> {
  const page = await openExtensionPage(connection)
  try {
    await page.run(`(async () => {
      // In its first moments the page doesn't have all of it.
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
