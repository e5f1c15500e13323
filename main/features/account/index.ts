import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import { loadPlatformApiKey } from "../../lumarix/key-store.ts"

/** The user's account on the LumarixAI platform: its key, and the models that come with it. */
export const account: Feature = {
  name: "account",
  host: ({ gatewayManager }) => ({
    apiKey: lazyActions(
      ["publicAuth", "status", "validate", "acceptLogin", "value", "proxy", "refreshCatalog", "clear"],
      async () => (await import("./account-service.ts")).createApiKeyHostService(gatewayManager),
    ),
  }),
  async start({ switches, gatewayManager, gatewayBackupFailure }) {
    loadPlatformApiKey()
    if (switches.testMode) return
    const { startAccount } = await import("./start.ts")
    await startAccount(gatewayManager, !gatewayBackupFailure)
  },
}
