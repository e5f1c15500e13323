import { isDeepStrictEqual } from "node:util"
import type { Browser } from "../browser/browser.ts"
import type { ProxyConfig } from "../types.ts"
import { remember, remembered } from "../window/remembered.ts"
import { loginsIn, setBrowserProxy, withoutLogins } from "./browser-proxy.ts"
import { answerWithLogins, type ProxyLogins } from "./proxy-logins.ts"

interface PageProxy {
  config: ProxyConfig
  logins: ProxyLogins
}

let wanted: PageProxy | undefined

/** Until the application says something else, the last run's proxy holds: nothing may go past it meanwhile. */
function wantedProxy(): PageProxy {
  wanted ??= { config: remembered().proxy, logins: {} }
  return wanted
}

/** What a browser process goes by. */
interface Followed {
  proxy: PageProxy
  logins?: Awaited<ReturnType<typeof answerWithLogins>> | undefined
}

const followed = new WeakMap<Browser, Followed>()
/** The one with the application's windows. */
let current: Browser | undefined
let last: Promise<void> = Promise.resolve()

/** The flags for a new browser process, and what to do with that. */
export function proxyAtStart(): { flags: string[]; startedWith(browser: Browser): void } {
  const { config } = wantedProxy()
  const { mode, proxyRules, proxyBypassRules } = config
  const flags =
    mode === "direct"
      ? ["--no-proxy-server"]
      : [`--proxy-server=${proxyRules}`, `--proxy-bypass-list=${proxyBypassRules ?? ""}`]
  return { flags, startedWith: browser => void followed.set(browser, { proxy: { config, logins: {} } }) }
}

export async function setPageProxy(config: ProxyConfig): Promise<void> {
  const before = wantedProxy()
  wanted = { config: withoutLogins(config), logins: loginsIn(config) }
  if (!isDeepStrictEqual(wanted.config, before.config)) remember({ proxy: wanted.config })
  if (current && !current.isEnding) await followProxy(current)
}

/** A window waits for this before it loads its page. */
export function followProxy(browser: Browser): Promise<void> {
  current = browser
  last = last.catch(() => {}).then(() => follow(browser))
  return last
}

async function follow(browser: Browser): Promise<void> {
  const proxy = wantedProxy()
  const before = followed.get(browser)
  if (isDeepStrictEqual(before?.proxy, proxy)) return
  const connection = await browser.connection
  const hasLogins = Object.keys(proxy.logins).length > 0
  const logins = hasLogins ? await answerWithLogins(connection, proxy.logins) : undefined
  await setBrowserProxy(connection, proxy.config)
  await logins?.introduce()
  before?.logins?.close()
  followed.set(browser, { proxy, logins })
}
