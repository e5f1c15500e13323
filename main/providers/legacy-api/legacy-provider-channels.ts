import { ipcMain } from "#shell"
import { logger } from "../../core/logger.ts"
import type { RefreshableGateway } from "../gateway-files/gateway-refresh.ts"
import { createLegacyActions } from "./legacy-provider-actions.ts"

/** Registers the channels from before the host modules, whose callers pass separate arguments. */
export function registerProviderChannels(gateway: RefreshableGateway): void {
  const actions = createLegacyActions("provider", async () => {
    const { createProviderChanges, logFailedSync } = await import("../account-changes.ts")
    return createProviderChanges(gateway, logFailedSync)
  })
  for (const [name, action] of Object.entries(actions)) {
    const channel = `provider:${name}`
    let hasWarned = false
    ipcMain.handle(channel, (_event, ...values: unknown[]) => {
      if (!hasWarned) {
        logger.warn(
          `[provider-migration] Legacy IPC channel "${channel}" is deprecated. ` +
            "Prefer app:request provider actions and account APIs.",
        )
      }
      hasWarned = true
      return (action as (payload: unknown) => unknown)(values)
    })
  }
}
