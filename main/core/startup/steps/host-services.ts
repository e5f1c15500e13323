import { ipcMain } from "#shell"
import type { Parts } from "../../../feature.ts"
import { createHostCaller } from "../../host-api/call-host.ts"
import { registerLegacyChannels } from "../../host-api/legacy-ipc-channels.ts"
import type { StartupStep } from "../step.ts"

export const hostServicesStep: StartupStep = {
  name: "host services",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    try {
      const { features } = await import("../../../features.ts")
      parts.features = features
      for (const { host } of features) if (host) parts.hostRegistry.registerCoreServices(host(parts))
      for (const { pageEvents } of features) pageEvents?.(parts)
      registerLegacyChannels(createHostCaller(parts.hostRegistry))
      handleLegacyAppRequests(parts)
    } finally {
      parts.hostServicesReady.resolve()
    }
  },
}

/** Handles `app:request`, which only extensions of the page that were written for an earlier version send. */
function handleLegacyAppRequests(parts: Parts): void {
  const load = async () => {
    const { createLegacyAppRequest } = await import("../../host-api/legacy-app-request.ts")
    return createLegacyAppRequest(createHostCaller(parts.hostRegistry), parts.gatewayManager)
  }
  let handler: ReturnType<typeof load> | undefined
  ipcMain.handle("app:request", async (_event, request: unknown) => {
    handler ??= load()
    return (await handler)(request)
  })
}
