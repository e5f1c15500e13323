import { app, net } from "#shell"
import { logger } from "../core/logger.ts"
import { networkUrl } from "./endpoints.ts"

const probeTimeoutMs = 2000

let decision: Promise<boolean> | undefined

/** Whether to use mirrors instead of the usual package servers. Determined once while the application runs. */
export function getRegionMirrorDecision(): Promise<boolean> {
  decision ??= shouldUseRegionMirrors().catch(error => {
    logger.warn("Network optimization check failed, defaulting to enabled:", error)
    return true
  })
  return decision
}

interface Region {
  locale: string
  timeZone: string
}

export async function shouldUseRegionMirrors(region: Region = readRegion()): Promise<boolean> {
  const { locale, timeZone } = region
  const shown = `(locale=${locale || "unknown"}, tz=${timeZone || "unknown"})`
  if (isMirrorRegion(region)) {
    logger.info(`Region optimization enabled via locale/timezone ${shown}`)
    return true
  }
  const address = networkUrl("connectivityCheckUrl")
  if (!address) return false
  const isReachable = await probeConnectivity(address)
  const result = isReachable ? "google_204_reachable" : "google_204_unreachable"
  logger.info(`Network optimization probe: ${result} ${shown}`)
  return !isReachable
}

const readRegion = (): Region => ({
  locale: app.getLocale?.() ?? "",
  timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone ?? "",
})

/** The time zone takes precedence, since many people elsewhere use the same language. */
const isMirrorRegion = ({ locale, timeZone }: Region) =>
  timeZone ? timeZone === "Asia/Shanghai" : locale === "zh-CN"

async function probeConnectivity(address: string): Promise<boolean> {
  try {
    const url = new URL("/generate_204", address)
    // A redirect to a login page, as in a hotel, is no success.
    const response = await net.fetch(url, { redirect: "manual", signal: AbortSignal.timeout(probeTimeoutMs) })
    await response.body?.cancel()
    return response.ok
  } catch {
    return false
  }
}
