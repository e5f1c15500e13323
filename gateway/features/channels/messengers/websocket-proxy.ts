import { createRequire } from "node:module"
import type { WebSocket } from "ws"
import { proxyAgentFor } from "./choose-proxy-agent.ts"

type SocketOptions = [address: string | URL, protocols?: string | string[], options?: object]

const patched = new Set<unknown>()

/**
 * Replaces the `WebSocket` class for packages that ignore the proxy of the environment and accept no agent. To be
 * called before such a package is loaded. `packages` lead to the one that requires `ws`, each from the one before.
 */
export function letSocketsUseProxy(...packages: string[]) {
  const require = packages.reduce(
    (require, name) => createRequire(require.resolve(name)),
    createRequire(import.meta.url),
  )
  const exported = require("ws") as { WebSocket: new (...options: SocketOptions) => WebSocket }
  if (patched.has(exported)) return
  patched.add(exported)
  exported.WebSocket = class extends exported.WebSocket {
    constructor(...[address, protocols, options]: SocketOptions) {
      super(address, protocols, { agent: proxyAgentFor(String(address)), ...options })
    }
  }
}
