import http from "node:http"
import https from "node:https"

/** For packages that open their connections by themselves: with this agent they use the proxy of the environment. */
export const agentFor = (address: string): http.Agent =>
  /^(http|ws):/.test(address) ? http.globalAgent : https.globalAgent

/** The same for an account that has a proxy of its own. */
export async function accountAgent(address: string, proxy: unknown): Promise<http.Agent> {
  if (typeof proxy !== "string" || !proxy.trim()) return agentFor(address)
  const { proxyAgent } = await import("../../../network/proxy-agent.ts")
  return proxyAgent(proxy.trim())
}
