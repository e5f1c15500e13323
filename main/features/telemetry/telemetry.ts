import { app } from "#shell"
import { logger } from "../../core/logger.ts"
import { getSetting, setSetting } from "../../core/settings/settings-store.ts"
import { type AnalyticsClient, openAnalyticsClient } from "./analytics-client.ts"
import { readMachineId } from "./machine-id.ts"

/** None until telemetry has started, and then nothing is sent. */
let client: AnalyticsClient | undefined
let distinctId = ""

/** Called once. The user's choice holds for the whole run. */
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

/** Returns at once and never fails. */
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
