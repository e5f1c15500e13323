import { registerHostInvokeHandler } from "../host-dispatcher.ts"
import { showMainWindow } from "../main-window.ts"
import { forwardToRenderer } from "../page-events.ts"
import type { StartupStep } from "./step.ts"

export const mainWindowStep: StartupStep = {
  name: "main window",
  inTestMode: true,
  awaited: true,
  async run({ switches, hostRegistry, hostServicesReady, gatewayPreparationFailure }) {
    // The page asks while the host modules are still being made; its requests wait for them.
    registerHostInvokeHandler(hostRegistry, hostServicesReady.promise)
    await showMainWindow(switches)
    if (gatewayPreparationFailure) forwardToRenderer("gateway:error", gatewayPreparationFailure)
  },
}
