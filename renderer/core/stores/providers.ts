import i18next from "i18next"
import { create } from "zustand"
import type { KeyCheck, ValidateKeyRequest } from "../../../common/host/providers.ts"
import type { ProviderAccount, ProviderConfig, ProviderVendor } from "../../../common/provider-account.ts"
import { errorMessage } from "../errors.ts"
import { hostApi } from "../host/host-api.ts"
import { accountOfProvider, accountUpdates, type ProviderStatus, statusOfAccount } from "./provider-status.ts"
import { logAndRethrow, requireSuccess } from "./require-success.ts"

interface ProviderSnapshot {
  /** `accounts` in their legacy form, each with the state of its API key. */
  statuses: ProviderStatus[]
  accounts: ProviderAccount[]
  vendors: ProviderVendor[]
  defaultAccountId: string | null
}

type NewProvider = Omit<ProviderConfig, "createdAt" | "updatedAt">
type ProviderChange = (id: string, changes: Partial<ProviderConfig>, apiKey?: string) => Promise<void>
type KeyValidation = (
  id: string,
  apiKey: string,
  options?: ValidateKeyRequest["options"],
) => Promise<KeyCheck>

interface ProvidersStore extends ProviderSnapshot {
  loading: boolean
  /** False until the accounts have first loaded. Until then, an empty list means nothing. */
  hasLoaded: boolean
  error: string | null
  init: () => Promise<void>
  refreshProviderSnapshot: () => Promise<void>
  createAccount: (account: ProviderAccount, apiKey?: string) => Promise<void>
  /** An empty key deletes the stored one. */
  updateAccount: (id: string, updates: Partial<ProviderAccount>, apiKey?: string) => Promise<void>
  deleteAccount: (id: string) => Promise<void>
  setDefaultAccount: (id: string) => Promise<void>
  validateAccountApiKey: KeyValidation

  // For extensions. No page uses these. Most are other names of the actions above, or take the legacy form of accounts.
  fetchProviders: () => Promise<void>
  addProvider: (provider: NewProvider, apiKey?: string) => Promise<void>
  addAccount: (account: ProviderAccount, apiKey?: string) => Promise<void>
  updateProvider: ProviderChange
  updateProviderWithKey: ProviderChange
  deleteProvider: (id: string) => Promise<void>
  removeAccount: (id: string) => Promise<void>
  setApiKey: (id: string, apiKey: string) => Promise<void>
  deleteApiKey: (id: string) => Promise<void>
  setDefaultProvider: (id: string) => Promise<void>
  validateApiKey: KeyValidation
}

export const useProvidersStore = create<ProvidersStore>()(set => {
  const refreshProviderSnapshot = async () => {
    set({ loading: true, error: null })
    try {
      set({ ...(await loadProviderSnapshot()), loading: false, hasLoaded: true })
    } catch (error) {
      set({ error: errorMessage(error), loading: false })
    }
  }
  /** Waits for a change of an account, then reloads all accounts from the main process. */
  const change = (logMessage: string, fallback: string, request: Promise<object>) =>
    logAndRethrow(
      logMessage,
      request.then(response => {
        requireSuccess(response, fallback)
        return refreshProviderSnapshot()
      }),
    )

  const createAccount: ProvidersStore["createAccount"] = (account, apiKey) =>
    change(
      "Failed to add account:",
      "Failed to create provider account",
      hostApi.providers.createAccount({ account, apiKey }),
    )
  const updateAccount: ProvidersStore["updateAccount"] = (id, updates, apiKey) =>
    change(
      "Failed to update account:",
      "Failed to update provider account",
      hostApi.providers.updateAccount(id, updates, apiKey),
    )
  const removeAccount = (id: string) =>
    change(
      "Failed to delete account:",
      "Failed to delete provider account",
      hostApi.providers.deleteAccount(id),
    )
  const setDefaultAccount = (id: string) =>
    logAndRethrow(
      "Failed to set default account:",
      hostApi.providers.setDefaultAccount(id).then(response => {
        requireSuccess(response, "Failed to set default provider account")
        set({ defaultAccountId: id })
      }),
    )
  const validateAccountApiKey: KeyValidation = async (id, apiKey, options) => {
    // A key can be tried before its account exists, so the id may be that of an account, a provider or a vendor.
    const ids = { accountId: id, vendorId: id, providerId: id }
    try {
      const response = await hostApi.providers.validateKey({ ...ids, apiKey: apiKey.trim(), options })
      const { authFailure, obstacle } = response
      const error = obstacle ? i18next.t(`settings:aiProviders.keyCheck.${obstacle}`) : response.error
      return response.valid === true ? { valid: true } : { valid: false, error, authFailure, obstacle }
    } catch (error) {
      return { valid: false, error: errorMessage(error) }
    }
  }

  return {
    statuses: [],
    accounts: [],
    vendors: [],
    defaultAccountId: null,
    loading: false,
    hasLoaded: false,
    error: null,

    init: refreshProviderSnapshot,
    refreshProviderSnapshot,
    fetchProviders: refreshProviderSnapshot,
    addProvider: (provider, apiKey) => {
      const now = new Date().toISOString()
      const account = accountOfProvider(provider, { createdAt: now, updatedAt: now })
      return logAndRethrow("Failed to add provider", createAccount(account, apiKey))
    },
    createAccount,
    addAccount: createAccount,
    updateProvider: (id, changes, apiKey) =>
      logAndRethrow("Failed to update provider", updateAccount(id, accountUpdates(changes), apiKey)),
    updateAccount,
    deleteProvider: removeAccount,
    deleteAccount: removeAccount,
    removeAccount,
    setApiKey: (id, apiKey) => updateAccount(id, {}, apiKey),
    updateProviderWithKey: (id, changes, apiKey) =>
      logAndRethrow(
        "Failed to update provider with key:",
        updateAccount(id, accountUpdates(changes), apiKey),
      ),
    deleteApiKey: id =>
      change(
        "Failed to delete API key:",
        "Failed to delete API key",
        hostApi.providers.deleteAccountApiKey(id),
      ),
    setDefaultProvider: setDefaultAccount,
    setDefaultAccount,
    validateAccountApiKey,
    validateApiKey: validateAccountApiKey,
  }
})

async function loadProviderSnapshot(): Promise<ProviderSnapshot> {
  const { providers } = hostApi
  const [accounts, keys, vendors, defaultAccount] = await Promise.all([
    providers.accounts(),
    providers.accountKeyInfo(),
    providers.vendors(),
    providers.getDefaultAccount(),
  ])
  const rest = { vendors: vendors ?? [], defaultAccountId: defaultAccount?.accountId ?? null }
  if (accounts?.length) {
    const keyOf = new Map((keys ?? []).map(key => [key.accountId, key]))
    const statuses = accounts.map(account => statusOfAccount(account, keyOf.get(account.id)))
    return { statuses, accounts, ...rest }
  }
  const statuses = (await providers.list()) ?? []
  return { statuses, accounts: statuses.map(provider => accountOfProvider(provider, provider)), ...rest }
}
