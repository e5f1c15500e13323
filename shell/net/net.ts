import type { Dispatcher } from "undici"
import { type ProxyServers, readProxyRules } from "../session/proxy-rules.ts"
import type { Net, ProxyConfig } from "../types.ts"

/** These bypass the proxy, which would look for them on its own machine. */
const thisMachine = "localhost,127.0.0.1,::1"

let agent: (() => Promise<Dispatcher>) | undefined

export function setFetchProxy(config: ProxyConfig): void {
  if (config.mode === "direct") {
    agent = undefined
    return
  }
  const servers = readProxyRules(config)
  const bypass = `${config.proxyBypassRules?.replaceAll(";", ",") ?? ""},${thisMachine}`
  let made: Promise<Dispatcher> | undefined
  agent = () => {
    made ??= makeAgent(servers, bypass)
    return made
  }
}

/** Loads `undici` on first use, since few users have a proxy. */
async function makeAgent({ http, https }: ProxyServers, noProxy: string): Promise<Dispatcher> {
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
