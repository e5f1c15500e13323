import { app } from "#shell"
import { logger } from "../../core/logger.ts"
import { getSetting, setSetting } from "../../core/settings/settings-store.ts"
import { type AnalyticsClient, openAnalyticsClient } from "./analytics-client.ts"
import { readMachineId } from "./machine-id.ts"

/** Undefined before telemetry has started, and if it is disabled. Nothing is sent then. */
let client: AnalyticsClient | undefined
let distinctId = ""

/**
 * Reports the first start after an installation, and each start. To be called once: a later change of the setting
 * applies from the next start on.
 */
export async function startTelemetry(): Promise<void> {
  try {
    if (!(await getSetting("telemetryEnabled"))) {
      logger.info("Telemetry is disabled in settings")
      return
    }
    client = openAnalyticsClient()
    if (!client) return
    distinctId = (await getSetting("machineId")) || (await makeMachineId())
    if (!(await getSetting("hasReportedInstall"))) {
      captureTelemetryEvent("app_installed")
      await setSetting("hasReportedInstall", true)
      logger.info("Reported app_installed event")
    }
    captureTelemetryEvent("app_opened")
    logger.debug("Reported app_opened event")
  } catch (error) {
    logger.error("Failed to initialize telemetry:", error)
  }
}

/** Sends an event in the background. Never throws. */
export function captureTelemetryEvent(event: string, properties: object = {}): void {
  if (!client || !distinctId) return
  const sending = client.send({
    event,
    distinct_id: distinctId,
    properties: {
      $app_version: app.getVersion(),
      $os: process.platform,
      os_tag: process.platform,
      arch: process.arch,
      ...properties,
    },
  })
  sending.catch(error => logger.debug(`Failed to capture telemetry event "${event}":`, error))
}

async function makeMachineId(): Promise<string> {
  const id = await readMachineId()
  await setSetting("machineId", id)
  logger.debug(`Generated new machine ID for telemetry: ${id}`)
  return id
}
