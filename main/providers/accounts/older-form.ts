import type { ProviderAccount, ProviderConfig } from "../../../common/provider-account.ts"
import { getDefaultAuthMode, getProviderConfig } from "../registry.ts"

/** Vendors whose accounts each have an address and a list of models of their own. */
export const isCustomLike = (vendorId: string) => vendorId === "custom" || vendorId === "ollama"

/** The older form knows neither how the user signed in nor the default: `stored` keeps them. */
export function providerToAccount(
  provider: ProviderConfig,
  stored?: ProviderAccount | null,
): ProviderAccount {
  const { name, type, fallbackProviderIds, ...fields } = provider
  const api = getProviderConfig(type)?.api
  return {
    ...fields,
    vendorId: type,
    label: name,
    authMode: stored?.authMode ?? getDefaultAuthMode(type),
    apiProtocol:
      provider.apiProtocol ??
      (isCustomLike(type) ? "openai-completions" : (api as ProviderAccount["apiProtocol"])),
    fallbackAccountIds: fallbackProviderIds,
    isDefault: stored?.isDefault ?? false,
  }
}

export function accountToProvider(account: ProviderAccount): ProviderConfig {
  const { label, vendorId, fallbackAccountIds, authMode: _, isDefault: __, ...fields } = account
  return { ...fields, name: label, type: vendorId, fallbackProviderIds: fallbackAccountIds }
}
