import { logger } from "../../core/logger.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { getPlatformApiKey } from "../../lumarix/key-store.ts"
import { provisionPlatformProvider } from "./provision.ts"
import { distributePlatformApiKey, syncPlatformApiKeyEnv } from "./skill-keys.ts"

/** Passes the new key to everything that needs it. Runs in the background: the user is signed in already. */
export function applyNewPlatformKey(key: string, gateway: Pick<GatewayManager, "restart">): void {
  syncPlatformApiKeyEnv()
  const follow = async () => {
    await distributePlatformApiKey()
    await provisionPlatformProvider(key, { isSignIn: true })
    // Provisioning can take long, and the user may have signed out or changed the account meanwhile.
    if (getPlatformApiKey() !== key) return
    logger.info("[api-key] awaiting gateway restart so chat sees new provider config")
    await gateway.restart("api_key_provider_config")
  }
  follow().catch(error =>
    logger.warn(
      "[api-key] gateway restart after provisioning failed; chat may surface a transient auth error",
      error,
    ),
  )
}
