import type { ProviderAccount } from "../../../../common/provider-account.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/**
 * Returns an account with its stored fallback models. In the list of accounts, all models of the provider can stand in
 * their place.
 */
export async function storedAccount(account: ProviderAccount): Promise<ProviderAccount> {
  const stored = await hostApi.providers.getAccount(account.id).catch(() => null)
  return stored ? { ...account, fallbackModels: stored.fallbackModels } : account
}
