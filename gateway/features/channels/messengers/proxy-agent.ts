import http from "node:http"
import https from "node:https"

/** Returns an agent that uses the proxy of the environment, for packages that open their connections themselves. */
export const proxyAgentFor = (address: string): http.Agent =>
  /^(http|ws):/.test(address) ? http.globalAgent : https.globalAgent

/** Returns an agent that uses the account's own proxy, or that of the environment if it has none. */
export async function accountAgent(address: string, proxy: unknown): Promise<http.Agent> {
  if (typeof proxy !== "string" || !proxy.trim()) return proxyAgentFor(address)
  const { proxyAgent } = await import("../../../network/proxy-agent.ts")
  return proxyAgent(proxy.trim())
}
