import { app } from "#shell"
import { logger } from "../../logger.ts"
import type { StartupStep } from "../step.ts"

export const loggerStep: StartupStep = {
  name: "logger",
  inTestMode: true,
  awaited: true,
  run({ switches }) {
    logger.init()
    logger.info("=== Tessro Application Starting ===")
    logger.debug("Runtime:", {
      platform: process.platform,
      arch: process.arch,
      node: process.versions.node,
      v8: process.versions.v8,
      isPackaged: app.isPackaged,
      pid: process.pid,
      ppid: process.ppid,
    })
    if (switches.testMode) logger.info("Running in E2E mode: startup side effects minimized")
  },
}
