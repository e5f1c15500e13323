import { existsSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"
import { buildSettings } from "../../../common/build-settings.ts"
import { writeFileAtomicSync } from "../../core/files/write-file-atomic.ts"
import { logger } from "../../core/logger.ts"
import { appendNodeRequire } from "../process/command-line.ts"
import { addAttributionHeaders, hideConsoleWindows } from "./preloaded-patches.ts"

const attribution = {
  apiHost: buildSettings.openRouterApiHost,
  siteAddress: buildSettings.attributionSiteUrl,
  title: "Tessro",
}

/**
 * Makes the gateway load a small script before its own code, for use in development. If that script can't be written,
 * the gateway starts without it.
 */
export function addFetchPatch(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  try {
    const path = writeGatewayFetchPreload()
    return existsSync(path) ? { ...env, NODE_OPTIONS: appendNodeRequire(env.NODE_OPTIONS, path) } : env
  } catch (error) {
    logger.warn("Failed to set up OpenRouter headers preload:", error)
    return env
  }
}

export function writeGatewayFetchPreload(): string {
  const path = join(app.getPath("userData"), "gateway-fetch-preload.cjs")
  const script = `(${addAttributionHeaders})(${JSON.stringify(attribution)})\n;(${hideConsoleWindows})()\n`
  try {
    // Only if the script has changed: writing waits for the disk, and so would the window's first paint.
    if (!existsSync(path) || readFileSync(path, "utf8") !== script) writeFileAtomicSync(path, script)
  } catch {
    // The script of an earlier start is good enough.
  }
  return path
}
