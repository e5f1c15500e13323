import { runtimeProviderKey, runtimeProviderKeyFor } from "../../common/model-refs.ts"
import type { ProviderAccount } from "../../common/provider-account.ts"
import { askForKeyRing } from "../core/ask-for-key-ring.ts"
import { logger } from "../core/logger.ts"
import { withConfigLock } from "../gateway/config/config-lock.ts"
import { getDefaultAccountId, nextDefaultAccount } from "./accounts/default-account.ts"
import {
  deleteProviderAccount,
  getDefaultProviderAccountId,
  getProviderAccount,
  listProviderAccountRecords,
  rememberProviderAccount,
  saveProviderAccount,
  setDefaultProviderAccount,
} from "./accounts/records.ts"
import { deleteProviderSecret, hasApiKey, storeApiKey } from "./accounts/secrets.ts"
import { saveApiKeyToAuthProfiles } from "./gateway-files/auth-profiles.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "./gateway-files/gateway-refresh.ts"
import { assertGatewayApiProtocol } from "./gateway-files/provider-entry.ts"
import { removeKeyEverywhere, removeProviderEverywhere } from "./gateway-files/remove-provider.ts"
import { reconcileProviderRuntime } from "./gateway-files/switch-default.ts"
import { syncProviderAuth } from "./gateway-files/sync-credentials.ts"
import { syncProviderToRuntime } from "./gateway-files/sync-provider.ts"

/**
 * Every change of an account: what is stored, then what the gateway has to know of it. They run one after another.
 * `sync` decides what becomes of a change that the gateway's files don't take.
 */
export interface ProviderChanges {
  /** Without a key the stored one stays, an empty one deletes it. */
  saveAccount(account: ProviderAccount, apiKey?: string): Promise<ProviderAccount>
  deleteAccount(id: string): Promise<void>
  /** Takes an id without an account too: the key waits for one. */
  setApiKey(id: string, apiKey: string): Promise<void>
  deleteApiKey(id: string): Promise<void>
  setDefaultAccount(id: string): Promise<void>
}

/** None leaves it to the caller to make the gateway take a change up. */
type Gateway = RefreshableGateway | undefined

export type SyncStep = (failure: string, step: () => Promise<void>) => Promise<void>

/** The change fails with it, and nothing stays changed. */
export const mustSync: SyncStep = (_failure, step) => step()

export const logFailedSync: SyncStep = (failure, step) => step().catch(error => logger.warn(failure, error))

export function createProviderChanges(gateway: Gateway, sync: SyncStep): ProviderChanges {
  return {
    async saveAccount(account, apiKey) {
      if (apiKey) await askForKeyRing()
      return withConfigLock(() => saveAccount(account, apiKey, gateway, sync))
    },
    deleteAccount: id => withConfigLock(() => deleteAccount(id, gateway, sync)),
    async setApiKey(id, apiKey) {
      await askForKeyRing()
      await withConfigLock(() => setApiKey(id, apiKey, gateway, sync))
    },
    deleteApiKey: id => withConfigLock(() => deleteApiKey(id, gateway, sync)),
    setDefaultAccount: id =>
      withConfigLock(async () => {
        const account = getProviderAccount(id)
        if (!account) throw new Error("Provider account not found")
        // For a damaged configuration the next step fails too, and says so.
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
  const restore = rememberProviderAccount(id)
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

/** A server of the user's own may need no key; with one its requests take another way. */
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
    // Saves the tokens that the gateway has renewed: removing one sign-in can take another's from its files.
    await syncProviderAuth()
    for (const unused of unusedWithout(account, [key, id])) await removeProviderEverywhere(unused)
  })
  deleteProviderSecret(id)
  deleteProviderAccount(id)
  // The account is gone: what fails from here on is no reason to say that it could not be deleted.
  await logFailedSync("Failed to restore the other providers' credentials:", syncProviderAuth)
  if (wasDefault) await logFailedSync("Failed to hand the default on:", () => handOverDefault(id))
  scheduleGatewayRefresh(gateway, `Scheduling Gateway restart after deleting provider "${key}"`, {
    mode: "restart",
  })
}

/** Those of the keys under which the gateway knows no other account. */
function unusedWithout(account: ProviderAccount, keys: string[]): string[] {
  const others = listProviderAccountRecords().filter(({ id }) => id !== account.id)
  const used = new Set(others.map(runtimeProviderKey))
  return [...new Set(keys)].filter(key => !used.has(key))
}

/** There is no default when nobody else can answer. */
export async function handOverDefault(leaving: string): Promise<void> {
  const next = await nextDefaultAccount(leaving)
  if (next) await reconcileProviderRuntime(next)
  setDefaultProviderAccount(next?.id ?? null)
}

async function setApiKey(id: string, apiKey: string, gateway: Gateway, sync: SyncStep): Promise<void> {
  const account = getProviderAccount(id)
  if (account) return void (await saveAccount(account, apiKey, gateway, sync))
  storeApiKey(id, apiKey)
  await sync("Failed to save key to Brantlix auth-profiles:", () =>
    saveApiKeyToAuthProfiles(runtimeProviderKeyFor(id, id), apiKey),
  )
}

async function deleteApiKey(id: string, gateway: Gateway, sync: SyncStep): Promise<void> {
  const account = getProviderAccount(id)
  if (!account) return deleteProviderSecret(id)
  const key = runtimeProviderKey(account)
  await sync("Failed to remove the key from Brantlix:", () => removeKeyEverywhere(key))
  deleteProviderSecret(id)
  // The gateway's process has it in its environment.
  scheduleGatewayRefresh(gateway, `Scheduling Gateway restart after deleting the key of "${key}"`, {
    mode: "restart",
  })
}
