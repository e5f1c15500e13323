import http from "node:http"
import https from "node:https"

/** Returns an agent that uses the proxy of the environment, for packages that open their connections themselves. */
export const proxyAgentFor = (url: string): http.Agent =>
  /^(http|ws):/.test(url) ? http.globalAgent : https.globalAgent

/** Returns an agent that uses the account's own proxy, or that of the environment if it has none. */
export async function accountAgent(url: string, proxy: unknown): Promise<http.Agent> {
  if (typeof proxy !== "string" || !proxy.trim()) return proxyAgentFor(url)
  const { proxyAgent } = await import("../../../network/proxy-agent.ts")
  return proxyAgent(proxy.trim())
}
