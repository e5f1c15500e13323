import { runtimeProviderKey, runtimeProviderKeyFor } from "../../common/model-refs.ts"
import type { ProviderAccount } from "../../common/provider-account.ts"
import { logger } from "../core/logger.ts"
import { unlockKeyRing } from "../core/unlock-key-ring.ts"
import { withConfigLock } from "../gateway/config/config-lock.ts"
import {
  deleteProviderAccount,
  getDefaultProviderAccountId,
  getProviderAccount,
  listProviderAccountRecords,
  saveProviderAccount,
  setDefaultProviderAccount,
  snapshotProviderAccount,
} from "./accounts/account-records.ts"
import { getDefaultAccountId, nextDefaultAccount } from "./accounts/default-account.ts"
import {
  deleteProviderSecret,
  hasApiKey,
  snapshotProviderSecret,
  storeApiKey,
} from "./accounts/provider-secrets.ts"
import { saveApiKeyToAuthProfiles } from "./gateway-files/auth-profiles.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "./gateway-files/gateway-refresh.ts"
import { assertGatewayApiProtocol } from "./gateway-files/provider-entry.ts"
import { removeKeyEverywhere, removeProviderEverywhere } from "./gateway-files/remove-provider.ts"
import { reconcileProviderRuntime } from "./gateway-files/switch-default.ts"
import { syncProviderAuth } from "./gateway-files/sync-credentials.ts"
import { syncProviderToRuntime } from "./gateway-files/sync-provider.ts"

/** Changes accounts in the application's store and in the gateway's files, one change at a time (a lock). */
export interface ProviderChanges {
  /** Keeps the stored key if `apiKey` is undefined, and deletes it if `apiKey` is empty. */
  saveAccount(account: ProviderAccount, apiKey?: string): Promise<ProviderAccount>
  deleteAccount(id: string): Promise<void>
  /** Also stores a key for an id that has no account yet. */
  setApiKey(id: string, apiKey: string): Promise<void>
  deleteApiKey(id: string): Promise<void>
  setDefaultAccount(id: string): Promise<void>
}

/** If undefined, the caller makes the gateway apply the change. */
type Gateway = RefreshableGateway | undefined

/** Runs a step that writes the gateway's files. Decides whether its failure fails the change. */
export type SyncStep = (failure: string, step: () => Promise<void>) => Promise<void>

/** A failed step fails the whole change. */
export const mustSync: SyncStep = (_failure, step) => step()

/** A failed step is only logged. */
export const logFailedSync: SyncStep = (failure, step) => step().catch(error => logger.warn(failure, error))

export function createProviderChanges(gateway: Gateway, sync: SyncStep): ProviderChanges {
  return {
    async saveAccount(account, apiKey) {
      if (apiKey) await unlockKeyRing()
      return withConfigLock(() => saveAccount(account, apiKey, gateway, sync))
    },
    deleteAccount: id => withConfigLock(() => deleteAccount(id, gateway, sync)),
    async setApiKey(id, apiKey) {
      await unlockKeyRing()
      await withConfigLock(() => setApiKey(id, apiKey, gateway, sync))
    },
    deleteApiKey: id => withConfigLock(() => deleteApiKey(id, gateway, sync)),
    setDefaultAccount: id =>
      withConfigLock(async () => {
        const account = getProviderAccount(id)
        if (!account) throw new Error("Provider account not found")
        // A corrupt configuration makes the next step fail as well, which reports it.
        const former = await getDefaultAccountId().catch(() => null)
        await sync("Failed to set Brantlix default model:", () => reconcileProviderRuntime(account, gateway))
        setDefaultProviderAccount(id, former)
      }),
  }
}

async function saveAccount(
  account: ProviderAccount,
  apiKey: string | undefined,
  gateway: Gateway,
  sync: SyncStep,
): Promise<ProviderAccount> {
  const { id } = account
  if (account.apiProtocol) assertGatewayApiProtocol(account.apiProtocol, runtimeProviderKey(account))
  const before = getProviderAccount(id)
  const restore = snapshotProviderAccount(id)
  try {
    if (apiKey) storeApiKey(id, apiKey)
    const saved = {
      ...account,
      authMode: authModeOf(account, apiKey !== "" && hasApiKey(id)),
      isDefault: getDefaultProviderAccountId() === id,
    }
    saveProviderAccount(saved)
    if (apiKey === "") await deleteApiKey(id, gateway, sync)
    await sync("Failed to sync brantlix provider config:", () => syncProviderToRuntime(saved, gateway))
    return saved
  } catch (error) {
    restore()
    await (before
      ? syncProviderToRuntime(before, gateway)
      : removeProviderEverywhere(runtimeProviderKey(account))
    ).catch(failure => logger.error("Failed to rollback provider changes:", failure))
    throw error
  }
}

/** A custom server may need no key. Only if it has one do its requests go through the model-request proxy. */
function authModeOf({ vendorId, authMode }: ProviderAccount, hasKey: boolean) {
  if (vendorId !== "custom") return authMode
  return hasKey ? "api_key" : "local"
}

async function deleteAccount(id: string, gateway: Gateway, sync: SyncStep): Promise<void> {
  const account = getProviderAccount(id)
  if (!account) return
  const key = runtimeProviderKey(account)
  const wasDefault = (await getDefaultAccountId()) === id
  await sync("Failed to completely remove provider from Brantlix:", async () => {
    // Stores the tokens that the gateway has renewed: removing "openai" also removes the sign-in "openai-codex" from
    // the gateway's files.
    await syncProviderAuth()
    for (const unused of unusedKeys(account, [key, id])) await removeProviderEverywhere(unused)
  })
  deleteProviderSecret(id)
  deleteProviderAccount(id)
  // The account is deleted: any failure from here on is logged, not reported as a failed deletion.
  await logFailedSync("Failed to restore the other providers' credentials:", syncProviderAuth)
  if (wasDefault)
    await logFailedSync("Failed to replace the default account:", () => replaceDefaultAccount(id))
  scheduleGatewayRefresh(gateway, `Scheduling Gateway restart after deleting provider "${key}"`, {
    mode: "restart",
  })
}

/** Returns those of the provider keys that no other account uses. */
function unusedKeys(account: ProviderAccount, keys: string[]): string[] {
  const others = listProviderAccountRecords().filter(({ id }) => id !== account.id)
  const used = new Set(others.map(runtimeProviderKey))
  return [...new Set(keys)].filter(key => !used.has(key))
}

/** Makes the next usable account the default, or none if there is none. */
export async function replaceDefaultAccount(removedId: string): Promise<void> {
  const next = await nextDefaultAccount(removedId)
  if (next) await reconcileProviderRuntime(next)
  setDefaultProviderAccount(next?.id ?? null)
}

async function setApiKey(id: string, apiKey: string, gateway: Gateway, sync: SyncStep): Promise<void> {
  const account = getProviderAccount(id)
  if (account) return void (await saveAccount(account, apiKey, gateway, sync))
  const restore = snapshotProviderSecret(id)
  storeApiKey(id, apiKey)
  try {
    await sync("Failed to save key to Brantlix auth-profiles:", () =>
      saveApiKeyToAuthProfiles(runtimeProviderKeyFor(id, id), apiKey),
    )
  } catch (error) {
    restore()
    throw error
  }
}

async function deleteApiKey(id: string, gateway: Gateway, sync: SyncStep): Promise<void> {
  const account = getProviderAccount(id)
  if (!account) return deleteProviderSecret(id)
  const key = runtimeProviderKey(account)
  await sync("Failed to remove the key from Brantlix:", () => removeKeyEverywhere(key))
  deleteProviderSecret(id)
  // The gateway's process has the key in its environment, which a reload doesn't change.
  scheduleGatewayRefresh(gateway, `Scheduling Gateway restart after deleting the key of "${key}"`, {
    mode: "restart",
  })
}
