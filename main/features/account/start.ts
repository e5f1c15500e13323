import { platformAccountId } from "../../../common/platform-account.ts"
import { logger } from "../../core/logger.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { hasPlatformUrl } from "../../lumarix/endpoints.ts"
import {
  getPlatformApiKey,
  hasFormerKeys,
  isSignedOut,
  onPlatformApiKeyChange,
} from "../../lumarix/key-store.ts"
import { getDefaultProviderAccountId } from "../../providers/accounts/account-records.ts"
import { hasProviderSecret } from "../../providers/accounts/provider-secrets.ts"
import { scheduleGatewayRefresh } from "../../providers/gateway-files/gateway-refresh.ts"
import { distributePlatformApiKey, syncPlatformApiKeyEnv } from "./skill-keys.ts"

/**
 * Applies the stored key, or completes an interrupted sign-out. Only waits for files to be written: requests to the
 * platform follow in the background.
 */
export async function startAccount(gateway: GatewayManager, mayWriteFiles: boolean): Promise<void> {
  syncPlatformApiKeyEnv()
  onPlatformApiKeyChange(() =>
    scheduleGatewayRefresh(gateway, "[api-key] scheduling Gateway restart to propagate API key env", {
      onlyIfRunning: true,
      mode: "restart",
      delayMs: 500,
    }),
  )
  if (!mayWriteFiles) return
  const key = getPlatformApiKey()
  if (isSignedOut()) {
    if (isSignOutUnfinished()) await (await import("./sign-out.ts")).removePlatformKeyCopies()
  } else if (key) {
    await distributePlatformApiKey()
    if (!hasPlatformUrl()) return
    import("./provision.ts")
      .then(({ provisionPlatformProvider }) => provisionPlatformProvider(key, { isSignIn: false }))
      .catch(error => logger.warn("Failed to provision LumarixAI provider at boot:", error))
  }
}

const isSignOutUnfinished = () =>
  hasFormerKeys() ||
  hasProviderSecret(platformAccountId) ||
  getDefaultProviderAccountId() === platformAccountId
