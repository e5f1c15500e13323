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

/** Each address is "" when there is none. */
export interface ResolvedProxy {
  httpProxy: string
  httpsProxy: string
  allProxy: string
  bypassRules: string
}

/** Whether the proxy is switched on is not its matter. */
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

/** The proxy for somebody who takes only one. */
export const oneProxyOf = ({ httpProxy, httpsProxy, allProxy }: ResolvedProxy): string =>
  allProxy || httpsProxy || httpProxy

/** One host on each line is fine too. Pasted into a field of one line, they have blanks between them. */
export const bypassedHosts = ({ bypassRules }: ResolvedProxy): string[] =>
  bypassRules.split(/[,;\s]+/).filter(Boolean)

/** For the log: an address may hold a password. */
export const withoutLogin = (address: string): string => address.replace(/\/\/.*@/s, "//")

export function summarizeProxy(settings: ProxySettings): string {
  if (!settings.proxyEnabled) return "disabled"
  const { httpProxy, httpsProxy, allProxy } = resolveProxySettings(settings)
  const shown = (address: string) => withoutLogin(address) || "-"
  return `http=${shown(httpProxy)}, https=${shown(httpsProxy)}, all=${shown(allProxy)}`
}

/** Older settings may hold anything. */
const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "")

function withScheme(value: unknown): string {
  const text = trimmed(value)
  return !text || /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `http://${text}`
}
