import type { ProxyConfig } from "../types.ts"

/** The proxy for each kind of request. */
export interface ProxyServers {
  http?: URL
  https?: URL
}

/** Fails on an address that is none: requests would otherwise go past the proxy without a word. */
export function readProxyRules({ proxyRules = "" }: ProxyConfig): ProxyServers {
  const servers: Record<string, URL> = {}
  for (const rule of proxyRules.split(";").filter(Boolean)) {
    const [, kind = "other", address = ""] = /^(?:(https?)=)?(.*)$/s.exec(rule)!
    const url = URL.parse(address)
    if (!url?.hostname) throw new Error("Invalid proxy URL")
    servers[kind] = url
  }
  const { other, http = other, https = other } = servers
  return { ...(http && { http }), ...(https && { https }) }
}
