import type { Dispatcher } from "undici"
import { type ProxyServers, readProxyRules } from "../session/proxy-rules.ts"
import type { Net, ProxyConfig } from "../types.ts"

/** These bypass the proxy, which would look for them on its own machine. */
const thisMachine = "localhost,127.0.0.1,::1"

/** Returns the agent that sends requests through the proxy. Undefined without a proxy. */
let agent: (() => Promise<Dispatcher>) | undefined

export function setFetchProxy(config: ProxyConfig): void {
  if (config.mode === "direct") {
    agent = undefined
    return
  }
  const servers = readProxyRules(config)
  const bypass = `${config.proxyBypassRules?.replaceAll(";", ",") ?? ""},${thisMachine}`
  let created: Promise<Dispatcher> | undefined
  agent = () => {
    created ??= createAgent(servers, bypass)
    return created
  }
}

/** Creates an agent for the proxy. Loads `undici` only then, since few users have a proxy. */
async function createAgent({ http, https }: ProxyServers, noProxy: string): Promise<Dispatcher> {
  const { EnvHttpProxyAgent } = await import("undici")
  return new EnvHttpProxyAgent({
    httpProxy: http?.href ?? "",
    httpsProxy: https?.href ?? "",
    noProxy,
  })
}

export const net: Net = {
  async fetch(input, init) {
    const dispatcher = await agent?.()
    return fetch(input, dispatcher ? ({ ...init, dispatcher } as RequestInit) : init)
  },
}
