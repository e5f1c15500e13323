import { type Dispatcher, EnvHttpProxyAgent } from "undici"
import { watchNetwork } from "../gateway/network/watch-network.ts"

/** A model on this machine is never behind the proxy. */
const thisMachine = "localhost,127.0.0.1,::1"

const hasNetworkChanged = watchNetwork()
let agent: Dispatcher | undefined

/**
 * Returns an agent that uses this process's proxy variables. After a change of the network, it is a new one: on an old
 * connection, a request would wait in vain.
 */
export function proxyAgent(): Dispatcher {
  const isDead = hasNetworkChanged()
  if (agent && !isDead) return agent
  // Requests in progress may still succeed.
  if (agent) agent.close().catch(() => {})
  else silenceExperimentalWarnings()
  agent = newAgent()
  return agent
}

function newAgent(): Dispatcher {
  const { http_proxy, HTTP_PROXY, https_proxy, HTTPS_PROXY, no_proxy, NO_PROXY } = process.env
  return new EnvHttpProxyAgent({
    httpProxy: withScheme(http_proxy ?? HTTP_PROXY),
    httpsProxy: withScheme(https_proxy ?? HTTPS_PROXY),
    noProxy: [no_proxy ?? NO_PROXY, thisMachine].filter(Boolean).join(","),
    // With HTTP/2, all replies share one connection, and one that stalls would hold up the others.
    allowH2: false,
    // Each route has its own timeout.
    headersTimeout: 0,
    bodyTimeout: 0,
  })
}

/** Many users write only "host:port", which most programs accept. */
const withScheme = (proxy?: string) => (proxy && !proxy.includes("://") ? `http://${proxy}` : proxy)

/** A SOCKS proxy causes such a warning, which the application would log at each start. */
function silenceExperimentalWarnings(): void {
  const printers = process.listeners("warning")
  process.removeAllListeners("warning")
  process.on("warning", warning => {
    if (warning.name !== "ExperimentalWarning") for (const print of printers) print(warning)
  })
}
