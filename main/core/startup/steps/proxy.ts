import { applySessionProxy } from "../../../network/session-proxy.ts"
import { logger } from "../../logger.ts"
import type { StartupStep } from "../step.ts"

export const proxyStep: StartupStep = {
  name: "proxy",
  inTestMode: false,
  awaited: true,
  run: () => applySessionProxy().catch(error => logger.warn("The proxy could not be applied:", error)),
}
