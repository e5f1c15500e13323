import type { AppSettings } from "../../common/app-settings.ts"
import { stringOrEmpty } from "../core/text-of.ts"
import { normaliseProxyUrl, withoutLogin, withScheme } from "./proxy-url.ts"

const serverKeys = ["proxyServer", "proxyHttpServer", "proxyHttpsServer", "proxyAllServer"] as const
const proxyKeys = ["proxyEnabled", ...serverKeys, "proxyBypassRules"] as const

export type ProxySettings = Pick<AppSettings, (typeof proxyKeys)[number]>

/** Whether a change of the settings affects the proxy. */
export const touchesProxy = (changed: Partial<AppSettings>) =>
  proxyKeys.some(key => Object.hasOwn(changed, key))

/** Returns a change of the settings with normalised proxy URLs. Throws if one of them is invalid. */
export function normaliseProxyPatch(patch: Partial<AppSettings>): Partial<AppSettings> {
  const normalized = { ...patch }
  for (const key of serverKeys) {
    const server = normalized[key]
    if (typeof server === "string") normalized[key] = normaliseProxyUrl(server)
  }
  if (typeof normalized.proxyBypassRules === "string") {
    normalized.proxyBypassRules = normalized.proxyBypassRules.trim()
  }
  return normalized
}

/** Each URL is "" if there is none. */
export interface ResolvedProxy {
  httpProxy: string
  httpsProxy: string
  allProxy: string
  bypassRules: string
}

/** Returns the proxy URLs, even if the proxy is switched off. */
export function resolveProxySettings(settings: ProxySettings): ResolvedProxy {
  const common = proxyUrlOf(settings.proxyServer)
  const all = proxyUrlOf(settings.proxyAllServer)
  return {
    httpProxy: proxyUrlOf(settings.proxyHttpServer) || common || all,
    httpsProxy: proxyUrlOf(settings.proxyHttpsServer) || common || all,
    allProxy: all || common,
    bypassRules: stringOrEmpty(settings.proxyBypassRules).trim(),
  }
}

/** Settings of older versions may have values of any type, and URLs without a scheme. */
const proxyUrlOf = (value: unknown) => withScheme(stringOrEmpty(value).trim())

/** Returns the proxy for programs that accept only one. */
export const oneProxyOf = ({ httpProxy, httpsProxy, allProxy }: ResolvedProxy): string =>
  allProxy || httpsProxy || httpProxy

/**
 * Returns the hosts that aren't reached through the proxy. Users may also separate them by line breaks, which become
 * spaces if they are pasted into a single-line field.
 */
export const bypassedHosts = ({ bypassRules }: ResolvedProxy): string[] =>
  bypassRules.split(/[,;\s]+/).filter(Boolean)

/** Returns the proxies for the log, without their logins. */
export function summarizeProxy(settings: ProxySettings): string {
  if (!settings.proxyEnabled) return "disabled"
  const { httpProxy, httpsProxy, allProxy } = resolveProxySettings(settings)
  const shown = (url: string) => withoutLogin(url) || "-"
  return `http=${shown(httpProxy)}, https=${shown(httpsProxy)}, all=${shown(allProxy)}`
}
