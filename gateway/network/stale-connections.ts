import { setGlobalProxy } from "./global-proxy.ts"
import { watchNetwork } from "./watch-network.ts"

const globals = globalThis as Record<symbol, unknown>
/**
 * Where Node's `fetch` keeps its connection pool, as a property of `globalThis`. A newer Node can have another number at
 * the end.
 */
export const fetchDispatcher = Symbol.for("undici.globalDispatcher.2")
const hasNetworkChanged = watchNetwork()

/**
 * Gives `fetch` new connections after a network change or a long sleep: on the old ones, requests would wait in vain.
 * To be called before each request to a model.
 */
export function renewStaleConnections(): void {
  const old = globals[fetchDispatcher] as { constructor: new () => unknown } | undefined
  // `fetch` creates its connection pool only with its first request.
  if (!hasNetworkChanged() || !old) return
  // Never rejects. With a proxy, it replaces the connection pool itself.
  void setGlobalProxy()
  if (globals[fetchDispatcher] === old) globals[fetchDispatcher] = new old.constructor()
}
