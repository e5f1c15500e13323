import type { HostService } from "../../common/host-api.ts"
import { runtimeProviderKey, runtimeProviderKeyFor } from "../../common/model-refs.ts"
import type { ProviderAccount } from "../../common/provider-account.ts"
import { logger } from "../core/logger.ts"
import { messageOf } from "../core/text-of.ts"
import { getDefaultProviderAccountId, getProviderAccount } from "./accounts/account-records.ts"
import { getDefaultAccountId } from "./accounts/default-account.ts"
import { keyInfoOf, maskKey } from "./accounts/key-info.ts"
import { listAccounts } from "./accounts/list-accounts.ts"
import { getApiKey, hasApiKey } from "./accounts/provider-secrets.ts"
import type { RefreshableGateway } from "./gateway-files/gateway-refresh.ts"
import { createLegacyActions, runChange } from "./legacy-api/legacy-provider-actions.ts"
import { payloadReader } from "./payloads.ts"
import { loadSignIns } from "./sign-in/load-sign-ins.ts"
import { listProviderVendors } from "./vendors.ts"

const read = payloadReader("providers")

/**
 * A start only reads the accounts, so the code that changes them, checks a key or signs in is imported on first use.
 */
export function createProvidersHostService(gateway: RefreshableGateway): HostService<"providers"> {
  const loadChanges = async () => {
    const { createProviderChanges, mustSync } = await import("./account-changes.ts")
    return createProviderChanges(gateway, mustSync)
  }

  async function deleteAccount(payload: { accountId: string; apiKeyOnly?: boolean }) {
    const id = read.id(payload, "deleteAccount")
    return runChange(async () => {
      const changes = await loadChanges()
      await (payload.apiKeyOnly === true ? changes.deleteApiKey(id) : changes.deleteAccount(id))
    })
  }

  return {
    ...createLegacyActions("providers", loadChanges),
    accounts: listAccounts,
    vendors: listProviderVendors,

    async accountKeyInfo() {
      const accounts = await listAccounts()
      return Promise.all(
        accounts.map(async account => ({ accountId: account.id, ...(await keyInfoOf(account)) })),
      )
    },

    getDefaultAccount: async () => ({ accountId: await getDefaultAccountId() }),
    getAccount: payload => getProviderAccount(read.id(payload, "getAccount")),
    getAccountApiKey: payload => maskKey(getApiKey(read.id(payload, "getAccountApiKey"))),

    async hasAccountApiKey(payload) {
      const id = read.id(payload, "hasAccountApiKey")
      const account = getProviderAccount(id)
      return account ? (await keyInfoOf(account)).hasKey : hasApiKey(id)
    },

    async createAccount(payload) {
      const { account, apiKey } = read.object<typeof payload>(payload, "createAccount")
      const { id, vendorId } = read.object<ProviderAccount>(account, "createAccount")
      for (const text of [id, vendorId]) read.id(text, "createAccount")
      const key = read.optionalText(apiKey, "createAccount")?.trim()
      return runSave(async () => (await loadChanges()).saveAccount(account, key || undefined))
    },

    async updateAccount(payload) {
      const id = read.id(payload, "updateAccount")
      const updates = read.object<Partial<ProviderAccount>>(payload.updates ?? {}, "updateAccount")
      const apiKey = read.optionalText(payload.apiKey, "updateAccount")?.trim()
      const account = getProviderAccount(id)
      if (!account) return { success: false, error: "Provider account not found" }
      if (apiKey === undefined && !hasAccountChanges(account, updates)) {
        return { success: true, noChange: true, account }
      }
      const updatedAt = updates.updatedAt ?? new Date().toISOString()
      return runSave(async () =>
        (await loadChanges()).saveAccount({ ...account, ...updates, id, updatedAt }, apiKey),
      )
    },

    deleteAccount,
    deleteAccountApiKey: payload =>
      deleteAccount({ accountId: read.id(payload, "deleteAccountApiKey"), apiKeyOnly: true }),

    async setDefaultAccount(payload) {
      const id = read.id(payload, "setDefaultAccount")
      const isChosen = getDefaultProviderAccountId() === id
      if (isChosen && (await getDefaultAccountId()) === id) return { success: true, noChange: true }
      return runChange(async () => (await loadChanges()).setDefaultAccount(id))
    },

    async validateKey(payload) {
      const { validateKey } = await import("./check-key.ts")
      return validateKey(payload ?? {})
    },

    async clearAuthLockouts(payload) {
      const id = read.id(payload, "clearAuthLockouts")
      const account = getProviderAccount(id)
      try {
        const { clearProviderAuthLockouts } = await import("./gateway-files/auth-lockouts.ts")
        const key = account ? runtimeProviderKey(account) : runtimeProviderKeyFor(id, id)
        return { success: true, ...(await clearProviderAuthLockouts(key)) }
      } catch (error) {
        return { success: false, cleared: 0, agents: [], error: messageOf(error) }
      }
    },

    async requestOAuth(payload) {
      const { provider, region, ...rest } = read.object<typeof payload>(payload, "requestOAuth")
      if (typeof provider !== "string") {
        return { success: false, error: "Invalid providers.requestOAuth payload" }
      }
      const text = (value: unknown) => (typeof value === "string" ? value : undefined)
      const options = { accountId: text(rest.accountId), label: text(rest.label) }
      try {
        const { browserOAuth, deviceOAuth } = await loadSignIns(gateway)
        if (provider === "openai") browserOAuth.startFlow(provider, options)
        else
          deviceOAuth.startFlow(
            provider,
            region === "global" || region === "cn" ? region : undefined,
            options,
          )
        return { success: true }
      } catch (error) {
        logger.error("providers.requestOAuth failed", error)
        return { success: false, error: messageOf(error) }
      }
    },

    async cancelOAuth() {
      try {
        const { browserOAuth, deviceOAuth } = await loadSignIns(gateway)
        deviceOAuth.stopFlow()
        browserOAuth.stopFlow()
        return { success: true }
      } catch (error) {
        logger.error("providers.cancelOAuth failed", error)
        return { success: false, error: messageOf(error) }
      }
    },

    async submitOAuth(payload) {
      const code = typeof payload?.code === "string" ? payload.code : ""
      const { browserOAuth } = await loadSignIns(gateway)
      return browserOAuth.submitManualCode(code)
        ? { success: true }
        : { success: false, error: "No active manual OAuth input pending" }
    },
  }
}

async function runSave(save: () => Promise<ProviderAccount>) {
  try {
    return { success: true as const, account: await save() }
  } catch (error) {
    return { success: false as const, error: messageOf(error) }
  }
}

function hasAccountChanges(account: ProviderAccount, updates: Partial<ProviderAccount>): boolean {
  return Object.entries(updates).some(
    ([field, value]) => JSON.stringify(value) !== JSON.stringify(account[field as keyof ProviderAccount]),
  )
}
