import type { ProviderAccount } from "../../../../common/provider-account.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** The list names every model that an account offers as a fallback; stored are those that the user chose. */
export async function storedAccount(account: ProviderAccount): Promise<ProviderAccount> {
  const stored = await hostApi.providers.getAccount(account.id).catch(() => null)
  return stored ? { ...account, fallbackModels: stored.fallbackModels } : account
}
