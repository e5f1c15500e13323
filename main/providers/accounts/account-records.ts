/** The accounts as they are stored. Those that the page shows come from `listAccounts`. */

import type { ProviderAccount } from "../../../common/provider-account.ts"
import { snapshotProviderSecret } from "./provider-secrets.ts"
import { changeProviderStore, readProviderStore } from "./provider-store.ts"

export function listProviderAccountRecords(): ProviderAccount[] {
  return Object.values(readProviderStore().providerAccounts)
}

export function getProviderAccount(id: string): ProviderAccount | null {
  const { providerAccounts } = readProviderStore()
  return Object.hasOwn(providerAccounts, id) ? providerAccounts[id]! : null
}

export function saveProviderAccount(account: ProviderAccount): void {
  changeProviderStore(store => {
    store.providerAccounts[account.id] = account
  })
}

/** Deletes an account, but keeps its secret. */
export function deleteProviderAccount(id: string): void {
  changeProviderStore(store => {
    delete store.providerAccounts[id]
    if (store.defaultProvider === id) store.defaultProvider = null
    if (store.defaultProviderAccountId === id) store.defaultProviderAccountId = null
  })
}

/**
 * Stores which account is the default. `former` was the default until now, and is the first candidate if the new one is
 * removed.
 */
export function setDefaultProviderAccount(id: string | null, former = getDefaultProviderAccountId()): void {
  changeProviderStore(store => {
    if (former !== id) store.formerDefaultAccountId = former
    store.defaultProvider = id
    store.defaultProviderAccountId = id
    for (const account of Object.values(store.providerAccounts)) account.isDefault = account.id === id
  })
}

/** Returns the stored choice. The gateway may use another account: see `getDefaultAccountId`. */
export function getDefaultProviderAccountId(): string | null {
  const { defaultProvider, defaultProviderAccountId } = readProviderStore()
  return defaultProvider ?? defaultProviderAccountId
}

export const getFormerDefaultAccountId = () => readProviderStore().formerDefaultAccountId ?? null

/**
 * Returns a function that restores the account and its secret as they are now. It deletes them if there are none yet.
 */
export function snapshotProviderAccount(id: string): () => void {
  const account = getProviderAccount(id)
  const restoreSecret = snapshotProviderSecret(id)
  return () => {
    changeProviderStore(({ providerAccounts }) => {
      if (account) providerAccounts[id] = account
      else delete providerAccounts[id]
    })
    restoreSecret()
  }
}
