import type { ProviderAccount } from "../../../common/provider-account.ts"
import { unlockKeyRing } from "../../core/unlock-key-ring.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import {
  saveProviderAccount,
  setDefaultProviderAccount,
  snapshotProviderAccount,
} from "../accounts/account-records.ts"
import { setProviderSecret } from "../accounts/provider-secrets.ts"
import type { OAuthSecret } from "../accounts/provider-store.ts"
import { requireGatewayConfig } from "../gateway-files/provider-entry.ts"
import { reconcileProviderRuntime } from "../gateway-files/switch-default.ts"
import { saveOAuthProfile } from "../gateway-files/sync-credentials.ts"

export type SignInTokens = Omit<OAuthSecret, "type" | "accountId">

/** Completes a sign-in: stores the account with its tokens, and makes its model the default. */
export async function saveSignIn(account: ProviderAccount, tokens: SignInTokens): Promise<void> {
  await unlockKeyRing()
  await withConfigLock(async () => {
    await requireGatewayConfig()
    const restore = snapshotProviderAccount(account.id)
    const secret: OAuthSecret = { type: "oauth", accountId: account.id, ...tokens }
    try {
      saveProviderAccount(account)
      setProviderSecret(secret)
      // Before `reconcileProviderRuntime` takes newer tokens from the agents' files: those may belong to another user.
      await saveOAuthProfile(account, secret)
      await reconcileProviderRuntime(account)
      setDefaultProviderAccount(account.id)
    } catch (error) {
      restore()
      throw error
    }
  })
}
