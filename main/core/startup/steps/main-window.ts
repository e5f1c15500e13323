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
    // The page sends its first requests before the host modules exist. They wait for `hostServicesReady`.
    registerHostInvokeHandler(hostRegistry, hostServicesReady.promise)
    await showMainWindow(switches, error => endAfterFailedStart(parts, error))
  },
}
