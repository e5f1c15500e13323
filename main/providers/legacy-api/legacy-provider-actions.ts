import type { ValidateKeyRequest } from "../../../common/host/providers.ts"
import type { ProviderConfig, ProviderKeyInfo } from "../../../common/provider-account.ts"
import { messageOf } from "../../core/text-of.ts"
import type { ProviderChanges } from "../account-changes.ts"
import { getProviderAccount } from "../accounts/account-records.ts"
import { getDefaultAccountId } from "../accounts/default-account.ts"
import { maskKey, storedKeyInfo } from "../accounts/key-info.ts"
import { accountToProvider, providerToAccount } from "../accounts/legacy-form.ts"
import { listAccounts } from "../accounts/list-accounts.ts"
import { getApiKey, hasApiKey } from "../accounts/provider-secrets.ts"
import { payloadReader } from "../payloads.ts"

export type ChangeResult = { success: true } | { success: false; error: string }

/**
 * Actions for callers that only know the accounts' legacy form. They come through the host module "providers", the
 * channel "app:request" or the channels "provider:…".
 */
export function createLegacyActions(
  module: "provider" | "providers",
  loadChanges: () => Promise<ProviderChanges>,
) {
  const read = payloadReader(module)

  return {
    async list(): Promise<(ProviderConfig & ProviderKeyInfo)[]> {
      return (await listAccounts()).map(account => ({
        ...accountToProvider(account),
        ...storedKeyInfo(account.id),
      }))
    },

    get(payload: unknown): ProviderConfig | null {
      const account = getProviderAccount(read.id(payload, "get"))
      return account && accountToProvider(account)
    },

    getDefault: getDefaultAccountId,
    hasApiKey: (payload: unknown) => hasApiKey(read.id(payload, "hasApiKey")),
    getApiKey: (payload: unknown) => maskKey(getApiKey(read.id(payload, "getApiKey"))),

    async validateKey(payload: unknown) {
      const { options, ...fields } = read.fields(payload, "validateKey", "providerId", "apiKey", "options")
      const { validateKey } = await import("../check-key.ts")
      return validateKey({
        providerId: read.id(fields.providerId, "validateKey"),
        apiKey: read.text(fields.apiKey, "validateKey"),
        options: (options ?? undefined) as ValidateKeyRequest["options"],
      })
    },

    save(payload: unknown): Promise<ChangeResult> {
      const { config, apiKey } = read.fields(payload, "save", "config", "apiKey")
      const provider = read.object<ProviderConfig>(config, "save")
      for (const text of [provider.id, provider.type]) read.id(text, "save")
      const key = read.optionalText(apiKey, "save")
      return runChange(async () =>
        (await loadChanges()).saveAccount(toAccount(provider), key?.trim() || undefined),
      )
    },

    delete(payload: unknown): Promise<ChangeResult> {
      const id = read.id(payload, "delete")
      return runChange(async () => (await loadChanges()).deleteAccount(id))
    },

    setApiKey(payload: unknown): Promise<ChangeResult> {
      const { providerId, apiKey } = read.fields(payload, "setApiKey", "providerId", "apiKey")
      const id = read.id(providerId, "setApiKey")
      const key = read.text(apiKey, "setApiKey")
      return runChange(async () => (await loadChanges()).setApiKey(id, key))
    },

    updateWithKey(payload: unknown): Promise<ChangeResult> {
      const fields = read.fields(payload, "updateWithKey", "providerId", "updates", "apiKey")
      const id = read.id(fields.providerId, "updateWithKey")
      const updates = read.object<Partial<ProviderConfig>>(fields.updates, "updateWithKey")
      const key = read.optionalText(fields.apiKey, "updateWithKey")?.trim()
      return runChange(async () => {
        const account = getProviderAccount(id)
        if (!account) throw new Error("Provider not found")
        const updatedAt = new Date().toISOString()
        const changes = await loadChanges()
        await changes.saveAccount(
          toAccount({ ...accountToProvider(account), ...updates, id, updatedAt }),
          key,
        )
      })
    },

    deleteApiKey(payload: unknown): Promise<ChangeResult> {
      const id = read.id(payload, "deleteApiKey")
      return runChange(async () => (await loadChanges()).deleteApiKey(id))
    },

    setDefault(payload: unknown): Promise<ChangeResult> {
      const id = read.id(payload, "setDefault")
      return runChange(async () => (await loadChanges()).setDefaultAccount(id))
    },
  }
}

function toAccount(provider: ProviderConfig) {
  return providerToAccount(provider, getProviderAccount(provider.id))
}

/** Runs a change and returns whether it succeeded. Never rejects. */
export async function runChange(change: () => Promise<unknown>): Promise<ChangeResult> {
  try {
    await change()
    return { success: true }
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}
