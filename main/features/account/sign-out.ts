import { runtimeProviderKey } from "../../../common/model-refs.ts"
import { platformAccountId, platformProviderKey } from "../../../common/platform-account.ts"
import { logger } from "../../core/logger.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { clearPlatformApiKey, forgetFormerKeys, isSignedOut } from "../../lumarix/key-store.ts"
import { replaceDefaultAccount } from "../../providers/account-changes.ts"
import {
  getDefaultProviderAccountId,
  getProviderAccount,
  listProviderAccountRecords,
  setDefaultProviderAccount,
} from "../../providers/accounts/account-records.ts"
import { isDefaultAccount } from "../../providers/accounts/default-account.ts"
import { deleteProviderSecret } from "../../providers/accounts/provider-secrets.ts"
import { removeProviderEverywhere } from "../../providers/gateway-files/remove-provider.ts"
import { removePlatformModels } from "./models/remove-unavailable-models.ts"
import { redactKeys } from "./redact-old-keys.ts"
import { distributePlatformApiKey, syncPlatformApiKeyEnv } from "./skill-keys.ts"

/**
 * Signs out of LumarixAI by removing its API key. Throws if the key can't be removed; the user then stays signed in.
 * Copies of the key are removed in the background.
 */
export function signOut(gateway: Pick<GatewayManager, "getStatus" | "restart">): void {
  clearPlatformApiKey()
  syncPlatformApiKeyEnv()
  const follow = async () => {
    try {
      await removePlatformKeyCopies()
    } finally {
      if (gateway.getStatus().state !== "stopped") {
        logger.info("[api-key] restarting gateway after sign-out to clear account-scoped runtime state")
        await gateway.restart("api_key_sign_out")
      }
    }
  }
  follow().catch(error =>
    logger.error(
      "[api-key] background sign-out cleanup failed; stale runtime auth may persist until next restart",
      error,
    ),
  )
}

/**
 * Removes all copies of the key, and the platform's models. The account's record stays. If it was the default account,
 * another one replaces it.
 */
export async function removePlatformKeyCopies(): Promise<void> {
  await withConfigLock(async () => {
    // The user has signed in again meanwhile.
    if (!isSignedOut()) return
    const account = getProviderAccount(platformAccountId)
    const wasDefault = account !== null && (await isDefaultAccount(account))
    for (const other of listProviderAccountRecords()) {
      if (runtimeProviderKey(other) === platformProviderKey) deleteProviderSecret(other.id)
    }
    // Comes before the steps that can fail: the key must not stay usable.
    await forgetFormerKeys(redactKeys).catch(error =>
      logger.warn("[api-key] some files still have the key; the next start retries:", error),
    )
    if (!(await distributePlatformApiKey())) throw new Error("The platform's skills still have the key")
    await removeProviderEverywhere(platformProviderKey)
    if (wasDefault) await replaceDefaultAccount(platformAccountId)
    else if (getDefaultProviderAccountId() === platformAccountId) setDefaultProviderAccount(null)
    await removePlatformModels()
  })
}
