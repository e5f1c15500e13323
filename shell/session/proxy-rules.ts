import type { ProxyConfig } from "../types.ts"

/** The proxy for each protocol of the request. */
export interface ProxyServers {
  http?: URL
  https?: URL
}

/** Parses `proxyRules`. Throws if a URL is invalid: requests would otherwise bypass the proxy unnoticed. */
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
