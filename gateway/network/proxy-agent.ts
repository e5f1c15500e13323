import type { Agent } from "node:http"
import { ProxyAgent } from "proxy-agent"

/** A proxy would look for them on its own machine. */
const thisMachine = ["localhost", "127.0.0.1", "[::1]"]

/** For `http`, `https` and `ws`: sends through this proxy, HTTP or SOCKS. */
export const proxyAgent = (address: string): Agent => agentWith(() => address)

/** The same with the proxies that the environment names. */
export function environmentProxyAgent(): Agent {
  const { getProxyForUrl } = new ProxyAgent()
  // There are no variables for sockets of their own.
  return agentWith((url, request) => getProxyForUrl(url.replace(/^ws/, "http"), request))
}

function agentWith(proxyFor: ProxyAgent["getProxyForUrl"]): Agent {
  const agent = new ProxyAgent({
    async getProxyForUrl(url, request) {
      if (thisMachine.includes(new URL(url).hostname)) return ""
      // With the "h" the proxy gets the names. Otherwise they would be looked up past it.
      return (await proxyFor(url, request)).replace(/^socks5?:/i, "socks5h:")
    },
  })
  // By this a package that reads the environment by itself sees that it is taken care of.
  return Object.assign(agent, { options: { ...agent.options, proxyEnv: {} } })
}
