import type { AppSettings } from "../../common/app-settings.ts"

export type ProxySettings = Pick<
  AppSettings,
  | "proxyEnabled"
  | "proxyServer"
  | "proxyHttpServer"
  | "proxyHttpsServer"
  | "proxyAllServer"
  | "proxyBypassRules"
>

/** Each URL is "" if there is none. */
export interface ResolvedProxy {
  httpProxy: string
  httpsProxy: string
  allProxy: string
  bypassRules: string
}

/** Returns the proxy URLs, even if the proxy is switched off. */
export function resolveProxySettings(settings: ProxySettings): ResolvedProxy {
  const common = withScheme(settings.proxyServer)
  const all = withScheme(settings.proxyAllServer)
  return {
    httpProxy: withScheme(settings.proxyHttpServer) || common || all,
    httpsProxy: withScheme(settings.proxyHttpsServer) || common || all,
    allProxy: all || common,
    bypassRules: trimmed(settings.proxyBypassRules),
  }
}

/** Returns the proxy for programs that accept only one. */
export const oneProxyOf = ({ httpProxy, httpsProxy, allProxy }: ResolvedProxy): string =>
  allProxy || httpsProxy || httpProxy

/**
 * Returns the hosts that aren't reached through the proxy. Users may also separate them by line breaks, which become
 * spaces if they are pasted into a single-line field.
 */
export const bypassedHosts = ({ bypassRules }: ResolvedProxy): string[] =>
  bypassRules.split(/[,;\s]+/).filter(Boolean)

/** Removes the login from a proxy URL for the log, since it may contain a password. */
export const withoutLogin = (address: string): string => address.replace(/\/\/.*@/s, "//")

export function summarizeProxy(settings: ProxySettings): string {
  if (!settings.proxyEnabled) return "disabled"
  const { httpProxy, httpsProxy, allProxy } = resolveProxySettings(settings)
  const shown = (address: string) => withoutLogin(address) || "-"
  return `http=${shown(httpProxy)}, https=${shown(httpsProxy)}, all=${shown(allProxy)}`
}

/** Settings of older versions may have values of any type. */
const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "")

function withScheme(value: unknown): string {
  const text = trimmed(value)
  return !text || /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `http://${text}`
}
