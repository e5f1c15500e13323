import type { Agent } from "node:http"
import { ProxyAgent } from "proxy-agent"

/** Never sent through a proxy, which would look for them on its own machine. */
const thisMachine = ["localhost", "127.0.0.1", "[::1]"]

/** Returns an agent for `http`, `https` and `ws` that uses this HTTP or SOCKS proxy. */
export const proxyAgent = (address: string): Agent => agentWith(() => address)

/** Returns an agent that uses the proxies from the environment variables. */
export function environmentProxyAgent(): Agent {
  const { getProxyForUrl } = new ProxyAgent()
  // WebSockets have no proxy variables of their own.
  return agentWith((url, request) => getProxyForUrl(url.replace(/^ws/, "http"), request))
}

function agentWith(proxyFor: ProxyAgent["getProxyForUrl"]): Agent {
  const agent = new ProxyAgent({
    async getProxyForUrl(url, request) {
      if (thisMachine.includes(new URL(url).hostname)) return ""
      // With "socks5h", the proxy resolves host names. Otherwise the DNS queries would bypass it.
      return (await proxyFor(url, request)).replace(/^socks5?:/i, "socks5h:")
    },
  })
  // Tells packages such as axios, which read the proxy variables themselves, that this agent already handles them.
  return Object.assign(agent, { options: { ...agent.options, proxyEnv: {} } })
}
