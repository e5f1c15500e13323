import { buildSettings } from "../../../common/build-settings.ts"
import { envSetting } from "../../core/env-setting.ts"
import { proxyAwareFetch } from "../../network/proxy-aware-fetch.ts"

interface AnalyticsEvent {
  event: string
  distinct_id: string
  properties: object
}

export interface AnalyticsClient {
  /** Sends an event, without retries. */
  send(event: AnalyticsEvent): Promise<void>
}

const timeoutMs = 5000

/** Returns undefined if there is no URL or no key. */
export function openAnalyticsClient(): AnalyticsClient | undefined {
  const url = envSetting("TESSRO_ANALYTICS_URL", buildSettings.analyticsUrl)
  const key = envSetting("TESSRO_ANALYTICS_KEY", buildSettings.analyticsKey)
  if (!url || !key) return undefined
  return {
    async send(event) {
      const response = await proxyAwareFetch(url, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ api_key: key, ...event, timestamp: new Date().toISOString() }),
        signal: AbortSignal.timeout(timeoutMs),
      })
      await response.body?.cancel()
      if (!response.ok) throw new Error(`The service answered with ${response.status}`)
    },
  }
}
