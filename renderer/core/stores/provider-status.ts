import type { ProviderAccount, ProviderConfig, ProviderKeyInfo } from "../../../common/provider-account.ts"

/** An account in its older form, with what is known of its key. */
export type ProviderStatus = Omit<ProviderConfig, "metadata"> & ProviderKeyInfo

export function statusOfAccount(account: ProviderAccount, key: ProviderKeyInfo | undefined): ProviderStatus {
  return {
    id: account.id,
    name: account.label,
    type: account.vendorId,
    baseUrl: account.baseUrl,
    apiProtocol: account.apiProtocol,
    headers: account.headers,
    model: account.model,
    fallbackModels: account.fallbackModels,
    fallbackProviderIds: account.fallbackAccountIds,
    enabled: account.enabled,
    createdAt: account.createdAt,
    updatedAt: account.updatedAt,
    hasKey: key?.hasKey ?? false,
    keyMasked: key?.keyMasked ?? null,
  }
}

type OlderForm = Omit<ProviderConfig, "createdAt" | "updatedAt">

export function accountOfProvider(
  provider: OlderForm,
  { createdAt, updatedAt }: Pick<ProviderConfig, "createdAt" | "updatedAt">,
): ProviderAccount {
  return {
    id: provider.id,
    vendorId: provider.type,
    label: provider.name,
    authMode: provider.type === "ollama" ? "local" : "api_key",
    baseUrl: provider.baseUrl,
    apiProtocol: provider.apiProtocol,
    headers: provider.headers,
    model: provider.model,
    fallbackModels: provider.fallbackModels,
    fallbackAccountIds: provider.fallbackProviderIds,
    enabled: provider.enabled,
    isDefault: false,
    createdAt,
    updatedAt,
  }
}

/** Changes of the older form as changes of the account; what isn't defined stays as it is. */
export function accountUpdates(changes: Partial<ProviderConfig>): Partial<ProviderAccount> {
  const updates: Partial<ProviderAccount> = {
    label: changes.name,
    vendorId: changes.type,
    fallbackAccountIds: changes.fallbackProviderIds,
    baseUrl: changes.baseUrl,
    apiProtocol: changes.apiProtocol,
    headers: changes.headers,
    model: changes.model,
    fallbackModels: changes.fallbackModels,
    enabled: changes.enabled,
    metadata: changes.metadata,
  }
  return Object.fromEntries(Object.entries(updates).filter(([, value]) => value !== undefined))
}
