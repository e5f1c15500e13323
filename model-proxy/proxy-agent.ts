import { type Dispatcher, EnvHttpProxyAgent } from "undici"
import { watchNetwork } from "../gateway/network/watch-network.ts"

/** A model on this machine is never behind the proxy. */
const thisMachine = "localhost,127.0.0.1,::1"

const hasNetworkChanged = watchNetwork()
let agent: Dispatcher | undefined

/**
 * Sends as the proxy variables of this process say. After a change of the network no connection from before is used
 * again: the next request would wait in vain.
 */
export function proxyAgent(): Dispatcher {
  const isDead = hasNetworkChanged()
  if (agent && !isDead) return agent
  // What it still passes on may live.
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
    // On one connection for all, a reply that stalls would hold up the others.
    allowH2: false,
    // Each route has a limit of its own.
    headersTimeout: 0,
    bodyTimeout: 0,
  })
}

/** Many write only "host:port", as most programs take it. */
const withScheme = (proxy?: string) => (proxy && !proxy.includes("://") ? `http://${proxy}` : proxy)

/** A SOCKS proxy gives one, and the application would log it at each start. */
function silenceExperimentalWarnings(): void {
  const printers = process.listeners("warning")
  process.removeAllListeners("warning")
  process.on("warning", warning => {
    if (warning.name !== "ExperimentalWarning") for (const print of printers) print(warning)
  })
}
