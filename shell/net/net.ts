import type { Dispatcher } from "undici"
import { type ProxyServers, readProxyRules } from "../session/proxy-rules.ts"
import type { Net, ProxyConfig } from "../types.ts"

/** These bypass the proxy, which would look for them on its own machine. */
const thisMachine = "localhost,127.0.0.1,::1"

/** Returns undici's dispatcher for requests through the proxy. Undefined without a proxy. */
let getDispatcher: (() => Promise<Dispatcher>) | undefined

export function setFetchProxy(config: ProxyConfig): void {
  if (config.mode === "direct") {
    getDispatcher = undefined
    return
  }
  const servers = readProxyRules(config)
  const bypass = `${config.proxyBypassRules?.replaceAll(";", ",") ?? ""},${thisMachine}`
  let created: Promise<Dispatcher> | undefined
  getDispatcher = () => {
    created ??= createDispatcher(servers, bypass)
    return created
  }
}

/** Creates a dispatcher for the proxy. Loads `undici` only then, since few users have a proxy. */
async function createDispatcher({ http, https }: ProxyServers, noProxy: string): Promise<Dispatcher> {
  const { EnvHttpProxyAgent } = await import("undici")
  return new EnvHttpProxyAgent({
    httpProxy: http?.href ?? "",
    httpsProxy: https?.href ?? "",
    noProxy,
  })
}

export const net: Net = {
  async fetch(input, init) {
    const dispatcher = await getDispatcher?.()
    return fetch(input, dispatcher ? ({ ...init, dispatcher } as RequestInit) : init)
  },
}
