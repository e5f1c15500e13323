import type { ProviderAccount, ProviderConfig, ProviderKeyInfo } from "../../../common/provider-account.ts"
import { withoutUndefined } from "../host/methods.ts"

/** An account in its legacy form, with the state of its API key. */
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

type LegacyProvider = Omit<ProviderConfig, "createdAt" | "updatedAt">

export function accountOfProvider(
  provider: LegacyProvider,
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

/** Converts changes from the legacy form. Omits undefined fields, so that they stay as they are. */
export function accountUpdates(changes: Partial<ProviderConfig>): Partial<ProviderAccount> {
  return withoutUndefined({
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
  })
}
