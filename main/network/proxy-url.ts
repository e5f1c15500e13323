import type { AppSettings } from "../../common/app-settings.ts"

const serverKeys = ["proxyServer", "proxyHttpServer", "proxyHttpsServer", "proxyAllServer"] as const

const proxyKeys: readonly (keyof AppSettings)[] = ["proxyEnabled", ...serverKeys, "proxyBypassRules"]

export const touchesProxy = (changed: Partial<AppSettings>) =>
  proxyKeys.some(key => Object.hasOwn(changed, key))

/** Finds the "%" of `100%`, but not that of `p%40ss`. Programs that decode the login fail at such a stray one. */
const strayPercent = /%(?![\da-f]{2})/gi

/** Normalises a proxy URL as people type it ("127.0.0.1:7890", "socks5:host:1080"). */
export function normaliseProxyUrl(text: string): string {
  const trimmed = text.trim()
  if (!trimmed) return ""
  const withSlashes = trimmed.replace(/^(https?|socks5?):(?=[^/])/i, "$1://")
  const address = /^[a-z][a-z0-9+.-]*:\/\//i.test(withSlashes) ? withSlashes : `http://${withSlashes}`

  const url = URL.parse(address)
  if (!url?.hostname || !["http:", "https:", "socks:", "socks5:"].includes(url.protocol)) {
    throw new Error("Invalid proxy URL")
  }
  for (const part of ["username", "password"] as const) url[part] = url[part].replace(strayPercent, "%25")
  return url.pathname === "/" && !url.search && !url.hash ? url.href.replace(/\/$/, "") : url.href
}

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
