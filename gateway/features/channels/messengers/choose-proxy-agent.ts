import http from "node:http"
import https from "node:https"

/**
 * Returns Node's global agent for a URL, which uses the proxy of the environment (see `gateway/network/`). For packages
 * that don't use that agent themselves.
 */
export const proxyAgentFor = (url: string): http.Agent =>
  /^(http|ws):/.test(url) ? http.globalAgent : https.globalAgent

/** Returns an agent that uses the account's own proxy, or that of the environment if it has none. */
export async function httpAgentOfAccount(url: string, proxy: unknown): Promise<http.Agent> {
  if (typeof proxy !== "string" || !proxy.trim()) return proxyAgentFor(url)
  const { proxyAgent } = await import("../../../network/proxy-agent.ts")
  return proxyAgent(proxy.trim())
}
