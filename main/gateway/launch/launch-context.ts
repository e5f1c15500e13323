import { existsSync } from "node:fs"
import { app } from "#shell"
import { logMetric } from "../../core/log-metric.ts"
import { getAllSettings } from "../../core/settings/settings-store.ts"
import { getBrantlixPackageStatus } from "../config/package-status.ts"
import { getResourceBinDir } from "../config/paths.ts"
import { findBundledNode } from "../process/node-entry.ts"
import { resolveChannelStartupPolicy } from "./channel-startup.ts"
import { buildLaunchEnvironment } from "./launch-environment.ts"
import { type Timings, timed } from "./timed.ts"
import type { GatewayLaunchContext } from "./types.ts"

interface LaunchOptions {
  /** Runs before any of the gateway's files is changed. If it fails, so does the launch. */
  beforeLaunch?: () => Promise<void>
}

/** Runs the maintenance of the gateway's files, and collects what its process needs. */
export async function buildGatewayLaunchContext(
  port: number,
  { beforeLaunch }: LaunchOptions = {},
): Promise<GatewayLaunchContext> {
  const start = performance.now()
  const { dir: brantlixDir, entryPath: entryScript } = requireGatewayPackage()
  const timings: Timings = {}
  if (beforeLaunch) await timed(timings, "upgradeSnapshotMs", beforeLaunch)
  const settings = await timed(timings, "settingsMs", getAllSettings)
  const prelaunch = await timed(timings, "prelaunchSyncMs", async () => {
    // Imported only here: it is much code, for which the window's first requests would have to wait.
    const { runPrelaunchMaintenance } = await import("./maintenance.ts")
    return runPrelaunchMaintenance(settings, brantlixDir)
  })

  const binDir = getResourceBinDir()
  const binPathExists = existsSync(binDir)
  const { skipChannels, channelStartupSummary } = await timed(
    timings,
    "channelStartupPolicyMs",
    resolveChannelStartupPolicy,
  )
  const { env, ...summaries } = await buildLaunchEnvironment({
    settings,
    binDir: binPathExists ? binDir : null,
    skipChannels,
    timings,
  })
  timings.totalMs = Math.round(performance.now() - start)
  logMetric("gateway.prelaunch", {
    ...prelaunch.timingsMs,
    ...timings,
    maintenance: prelaunch.maintenance,
    configuredChannelCount: prelaunch.configuredChannels.length,
  })

  return {
    appSettings: settings,
    brantlixDir,
    entryScript,
    gatewayArgs: [
      "gateway",
      "--port",
      String(port),
      "--token",
      settings.gatewayToken,
      "--allow-unconfigured",
    ],
    forkEnv: env,
    mode: app.isPackaged ? "packaged" : "dev",
    nodeExecutable: findBundledNode(binDir),
    binPathExists,
    channelStartupSummary,
    ...summaries,
  }
}

/** `isRetryableStartupError` recognises these messages: a retry can't help. */
function requireGatewayPackage() {
  const found = getBrantlixPackageStatus()
  if (!found.packageExists) throw new Error(`Brantlix package not found at: ${found.dir}`)
  if (!found.isBuilt) throw new Error(`Brantlix package found but dist is missing at: ${found.dir}`)
  if (!found.entryExists) throw new Error(`Brantlix entry script not found at: ${found.entryPath}`)
  return found
}
