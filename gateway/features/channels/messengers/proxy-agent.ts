import http from "node:http"
import https from "node:https"

/**
 * For packages that open their connections by themselves: with this agent they use the proxy that the environment
 * names, or the one of their account. It can't speak to SOCKS proxies.
 */
export function agentFor(address: string, proxy?: unknown): http.Agent {
  const isPlain = /^(http|ws):/.test(address)
  if (typeof proxy !== "string" || !proxy.trim()) return isPlain ? http.globalAgent : https.globalAgent
  const proxyEnv = { HTTP_PROXY: proxy, HTTPS_PROXY: proxy }
  return isPlain ? new http.Agent({ proxyEnv }) : new https.Agent({ proxyEnv })
}
