import { isDeepStrictEqual } from "node:util"
import type { Browser } from "../browser/browser.ts"
import type { ProxyConfig } from "../types.ts"
import { readPersistedState, updatePersistedState } from "../window/persisted-state.ts"
import { loginsIn, setBrowserProxy, withoutLogins } from "./browser-proxy.ts"
import { cacheLogins, type ProxyLogins } from "./proxy-logins.ts"

interface PageProxy {
  config: ProxyConfig
  logins: ProxyLogins
}

let wanted: PageProxy | undefined

/**
 * Returns the proxy that the browser should use. Until the application sets one, that is the proxy of its previous
 * start, so that no request bypasses it.
 */
function wantedProxy(): PageProxy {
  wanted ??= { config: readPersistedState().proxy, logins: {} }
  return wanted
}

/** The proxy that each browser process uses at the moment. */
const appliedProxies = new WeakMap<Browser, PageProxy>()
/** The browser process with the application's windows. */
let current: Browser | undefined
let queue: Promise<void> = Promise.resolve()

/** Returns the flags for a new browser process, and the function to call with that process. */
export function proxyAtStart(): { flags: string[]; startedWith(browser: Browser): void } {
  const { config } = wantedProxy()
  const { mode, proxyRules, proxyBypassRules } = config
  const flags =
    mode === "direct"
      ? ["--no-proxy-server"]
      : [`--proxy-server=${proxyRules}`, `--proxy-bypass-list=${proxyBypassRules ?? ""}`]
  return { flags, startedWith: browser => void appliedProxies.set(browser, { config, logins: {} }) }
}

/** Stores the proxy for the next start, and applies it to the running browser. */
export async function setPageProxy(config: ProxyConfig): Promise<void> {
  const before = wantedProxy()
  wanted = { config: withoutLogins(config), logins: loginsIn(config) }
  if (!isDeepStrictEqual(wanted.config, before.config)) updatePersistedState({ proxy: wanted.config })
  if (current && !current.isEnding) await applyProxy(current)
}

/** Makes a browser process use the wanted proxy. To be awaited before a window loads its page. */
export function applyProxy(browser: Browser): Promise<void> {
  current = browser
  queue = queue.catch(() => {}).then(() => applyWantedProxy(browser))
  return queue
}

async function applyWantedProxy(browser: Browser): Promise<void> {
  const proxy = wantedProxy()
  const before = appliedProxies.get(browser)
  if (isDeepStrictEqual(before, proxy)) return
  const connection = await browser.connection
  if (!isDeepStrictEqual(before?.config, proxy.config)) await setBrowserProxy(connection, proxy.config)
  appliedProxies.set(browser, proxy)
  if (!Object.keys(proxy.logins).length) return
  const isWanted = () => appliedProxies.get(browser) === proxy && !browser.isEnding
  // Not awaited: the page itself needs no proxy.
  cacheLogins(connection, proxy.logins, isWanted).catch(
    error => isWanted() && console.warn("The browser doesn't know the proxy's login:", error),
  )
}
