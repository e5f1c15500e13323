import type { ProviderAccount, ProviderConfig } from "../../../common/provider-account.ts"
import { getDefaultAuthMode, getProviderConfig } from "../vendors.ts"

/** Whether accounts with this vendor have base URLs and models of their own. */
export const isCustomLike = (vendorId: string) => vendorId === "custom" || vendorId === "ollama"

/**
 * Converts an account from its legacy form. Fields that this form lacks, or that its caller leaves out, come from the
 * `stored` account.
 */
export function providerToAccount(
  provider: ProviderConfig,
  stored?: ProviderAccount | null,
): ProviderAccount {
  const { name, type, fallbackProviderIds, ...fields } = provider
  const now = new Date().toISOString()
  return {
    ...stored,
    ...fields,
    vendorId: type,
    label: name,
    authMode: stored?.authMode ?? getDefaultAuthMode(type),
    apiProtocol: provider.apiProtocol ?? (stored ? stored.apiProtocol : usualProtocol(type)),
    fallbackAccountIds: fallbackProviderIds ?? stored?.fallbackAccountIds,
    isDefault: stored?.isDefault ?? false,
    createdAt: provider.createdAt ?? stored?.createdAt ?? now,
    updatedAt: provider.updatedAt ?? now,
  }
}

function usualProtocol(vendorId: string): ProviderAccount["apiProtocol"] {
  if (isCustomLike(vendorId)) return "openai-completions"
  return getProviderConfig(vendorId)?.api as ProviderAccount["apiProtocol"]
}

export function accountToProvider(account: ProviderAccount): ProviderConfig {
  const { label, vendorId, fallbackAccountIds, authMode: _, isDefault: __, ...fields } = account
  return { ...fields, name: label, type: vendorId, fallbackProviderIds: fallbackAccountIds }
}
