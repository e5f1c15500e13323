import { setTimeout as sleep } from "node:timers/promises"
import { platformProviderKey } from "../../../common/platform-account.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { usableAccounts } from "../../../common/usable-accounts.ts"
import { logger } from "../../core/logger.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { forgetFormerKeys, getPlatformApiKey } from "../../lumarix/key-store.ts"
import { createProviderChanges, mustSync } from "../../providers/account-changes.ts"
import { getProviderAccount } from "../../providers/accounts/account-records.ts"
import { getDefaultAccountId } from "../../providers/accounts/default-account.ts"
import { keyInfoOf } from "../../providers/accounts/key-info.ts"
import { getApiKey } from "../../providers/accounts/provider-secrets.ts"
import { clearProviderAuthLockouts } from "../../providers/gateway-files/auth-lockouts.ts"
import { fetchPlatformModelCatalog } from "./catalog/fetch-catalog.ts"
import { describePlatformProvider, isStored } from "./catalog/platform-provider.ts"
import { removeUnavailableModels } from "./models/remove-unavailable-models.ts"
import { redactKeys } from "./redact-old-keys.ts"

interface ProvisionOptions {
  /**
   * Whether the user has just signed in: then the platform becomes the default account. Otherwise it only replaces a
   * default that can't be used.
   */
  isSignIn: boolean
  retryMs?: number
}

let lastAttemptId = 0

/**
 * Sets up the provider account of the platform's models. While that is impossible, because the platform offers no
 * models or the disk is full, it retries until the user signs out or signs in again.
 */
export async function provisionPlatformProvider(
  key: string,
  { isSignIn, retryMs = 60_000 }: ProvisionOptions,
): Promise<void> {
  const attemptId = ++lastAttemptId
  const isWanted = () => attemptId === lastAttemptId && getPlatformApiKey() === key
  /** The default account at the first failed try. If the user has chosen another one since, that choice stays. */
  let earlierDefault: string | null | undefined
  const shouldBecomeDefault = async () =>
    isSignIn && (earlierDefault === undefined || earlierDefault === (await getDefaultAccountId()))

  while (!(await tryToProvision(key, shouldBecomeDefault, isWanted))) {
    if (earlierDefault === undefined) earlierDefault = await getDefaultAccountId()
    await sleep(retryMs, undefined, { ref: false })
  }
}

/** Returns true if the account exists, or is no longer wanted. */
async function tryToProvision(
  key: string,
  shouldBecomeDefault: () => Promise<boolean>,
  isWanted: () => boolean,
): Promise<boolean> {
  if (!isWanted()) return true
  const models = await fetchPlatformModelCatalog(key)
  if (!models.length) {
    logger.warn("[api-key] LumarixAI model catalog unavailable; keeping existing model configuration")
  }
  return withConfigLock(async () => {
    if (!isWanted()) return true
    const account = describePlatformProvider(models)
    if (!account) return false
    const step = getProviderAccount(account.id) ? "refresh" : "provision"
    await logFailure(`failed to ${step} LumarixAI provider`, () => save(account, key, shouldBecomeDefault))
    if (!getProviderAccount(account.id)) return false
    await logFailure("failed to clear stale LumarixAI auth lockouts after login", () =>
      clearProviderAuthLockouts(platformProviderKey),
    )
    await logFailure("failed to reconcile session model overrides", removeUnavailableModels)
    await logFailure("failed to remove the former key", () => forgetFormerKeys(redactKeys))
    return true
  })
}

async function save(
  account: ProviderAccount,
  key: string,
  shouldBecomeDefault: () => Promise<boolean>,
): Promise<void> {
  // Nothing refreshes the gateway here: `applyNewPlatformKey` restarts it afterwards, and when the application starts,
  // the gateway reads the files anyway.
  const changes = createProviderChanges(undefined, mustSync)
  if (!isStored(account) || getApiKey(account.id) !== key) {
    await changes.saveAccount({ ...account, updatedAt: new Date().toISOString() }, key)
  }
  if ((await shouldBecomeDefault()) || !(await hasUsableDefault()))
    await changes.setDefaultAccount(account.id)
}

async function hasUsableDefault(): Promise<boolean> {
  const id = await getDefaultAccountId()
  const account = id && getProviderAccount(id)
  if (!account) return false
  return usableAccounts([account], new Map([[id, await keyInfoOf(account)]]), id).length > 0
}

async function logFailure(failure: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  } catch (error) {
    logger.warn(`[api-key] ${failure}:`, error)
  }
}
