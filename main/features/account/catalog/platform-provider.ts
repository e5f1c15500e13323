import { platformAccountId } from "../../../../common/platform-account.ts"
import type { CatalogModel, ProviderAccount } from "../../../../common/provider-account.ts"
import { platformSetting } from "../../../lumarix/endpoints.ts"
import { joinPlatformUrl } from "../../../lumarix/platform-api.ts"
import { getProviderAccount } from "../../../providers/accounts/account-records.ts"

/**
 * Returns the provider account for the platform's models. The first model becomes the primary one. Without any models
 * it keeps the stored ones, and returns undefined if there are none.
 */
export function describePlatformProvider(models: CatalogModel[]): ProviderAccount | undefined {
  const stored = getProviderAccount(platformAccountId)
  const [primary, ...others] = models.map(({ id }) => id)
  if (!primary && !stored?.model) return undefined
  const now = new Date().toISOString()
  return {
    isDefault: false,
    createdAt: now,
    updatedAt: now,
    ...stored,
    id: platformAccountId,
    vendorId: "custom",
    label: "LumarixAI",
    authMode: "api_key",
    baseUrl: joinPlatformUrl(platformSetting("baseUrl"), "prod-api", "/v1"),
    apiProtocol: "openai-completions",
    enabled: true,
    ...(primary && {
      model: primary,
      fallbackModels: others,
      metadata: { ...stored?.metadata, modelCatalog: models },
    }),
  }
}

/** Whether the account is already stored, without any difference. */
export function isStored(account: ProviderAccount): boolean {
  return JSON.stringify(getProviderAccount(account.id)) === JSON.stringify(account)
}
