import { setFetchProxy } from "../net/net.ts"
import type { DefaultSession } from "../types.ts"
import { setPageProxy } from "./page-proxy.ts"

export const defaultSession: DefaultSession = {
  async setProxy(config) {
    setFetchProxy(config)
    await setPageProxy(config)
  },
}
