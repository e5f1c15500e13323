import { registerHostInvokeHandler } from "../../host-api/host-dispatcher.ts"
import { showMainWindow } from "../../window/main-window.ts"
import { endAfterFailedStart } from "../failed-start.ts"
import type { StartupStep } from "../step.ts"

export const mainWindowStep: StartupStep = {
  name: "main window",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    const { switches, hostRegistry, hostServicesReady } = parts
    // The page asks while the host modules are still being made; its requests wait for them.
    registerHostInvokeHandler(hostRegistry, hostServicesReady.promise)
    await showMainWindow(switches, error => endAfterFailedStart(parts, error))
  },
}
