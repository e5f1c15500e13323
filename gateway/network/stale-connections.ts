import { setGlobalProxy } from "./global-proxy.ts"
import { watchNetwork } from "./watch-network.ts"

const all = globalThis as Record<symbol, unknown>
const ofFetch = Symbol.for("undici.globalDispatcher.2")
const hasNetworkChanged = watchNetwork()

/** After a change of the network `fetch` would send on connections from before, and wait in vain. */
export function leaveDeadConnections(): void {
  const old = all[ofFetch] as { constructor: new () => unknown } | undefined
  // Before the first use there are none.
  if (!hasNetworkChanged() || !old) return
  // It never fails, and has new ones where there is a proxy.
  void setGlobalProxy()
  if (all[ofFetch] === old) all[ofFetch] = new old.constructor()
}
