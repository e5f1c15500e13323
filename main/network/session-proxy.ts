import { session } from "#shell"
import type { ProxyConfig } from "../../shell/types.ts"
import { logger } from "../core/logger.ts"
import { getAllSettings } from "../core/settings/settings-store.ts"
import {
  bypassedHosts,
  oneProxyOf,
  type ProxySettings,
  type ResolvedProxy,
  resolveProxySettings,
} from "./proxy-settings.ts"
import { withoutLogin } from "./proxy-url.ts"

/** Applies the proxy settings to the page and to the main process. */
export async function applySessionProxy(settings?: ProxySettings): Promise<void> {
  const wanted = settings ?? (await getAllSettings())
  const config = buildSessionProxyConfig(wanted)
  await session.defaultSession.setProxy(config)

  const { httpProxy, httpsProxy, allProxy, bypassRules } = resolveProxySettings(wanted)
  const [http, https, all] = [httpProxy, httpsProxy, allProxy].map(withoutLogin) as [string, string, string]
  const rules = proxyRules({ httpProxy: http, httpsProxy: https, allProxy: all, bypassRules })
  logger.info(
    config.mode === "direct"
      ? "Applied proxy (mode=direct)"
      : `Applied proxy (mode=${config.mode}, rules=${rules}, bypass=${config.proxyBypassRules ?? ""})`,
  )
}

export function buildSessionProxyConfig(settings: ProxySettings): ProxyConfig {
  const proxy = resolveProxySettings(settings)
  const rules = settings.proxyEnabled && proxyRules(proxy)
  if (!rules) return { mode: "direct" }
  const bypassed = bypassedHosts(proxy).join(";")
  return { mode: "fixed_servers", proxyRules: rules, ...(bypassed && { proxyBypassRules: bypassed }) }
}

function proxyRules(proxy: ResolvedProxy): string {
  const { httpProxy, httpsProxy } = proxy
  return [httpProxy && `http=${httpProxy}`, httpsProxy && `https=${httpsProxy}`, oneProxyOf(proxy)]
    .filter(Boolean)
    .join(";")
}
