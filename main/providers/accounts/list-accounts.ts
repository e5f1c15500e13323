import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { readJsonObject } from "../../gateway/config/json-files.ts"
import { getBrantlixConfigPath } from "../../gateway/config/paths.ts"
import {
  collectActiveProviderIds,
  getProvidersSnapshot,
  type ProvidersSnapshot,
} from "../gateway-files/active-providers.ts"
import { getApiKeyFromAuthProfiles } from "../gateway-files/auth-profiles.ts"
import { imageRelayKey } from "../gateway-files/image-relay.ts"
import { getProviderEnvVar } from "../vendors.ts"
import {
  deleteProviderAccount,
  getDefaultProviderAccountId,
  listProviderAccountRecords,
  saveProviderAccount,
  setDefaultProviderAccount,
} from "./account-records.ts"
import { readCatalog, withCatalog } from "./model-catalog.ts"
import { hasApiKey, hasProviderSecret, storeApiKey } from "./provider-secrets.ts"
import { accountFromEntry } from "./seed-account.ts"

/**
 * Returns one account for each provider that the gateway knows. Creates accounts for providers that somebody wrote into
 * its configuration, and deletes all but the latest of several accounts for one provider. Rejects if that configuration
 * is corrupt.
 */
export function listAccounts(): Promise<ProviderAccount[]> {
  // Without the lock, a provider that is just being removed would come back as an account.
  return withConfigLock(reconcileAccounts)
}

async function reconcileAccounts(): Promise<ProviderAccount[]> {
  const config = await readJsonObject(getBrantlixConfigPath())
  const snapshot = await getProvidersSnapshot(config)
  const active = await collectActiveProviderIds(config, snapshot)
  const openAiKey = active.has("openai") ? await getApiKeyFromAuthProfiles("openai") : null

  const accounts = Map.groupBy(listProviderAccountRecords(), runtimeProviderKey)
  // The key can also be in the user's environment.
  const isKeyless = ({ id, authMode = "api_key" }: ProviderAccount) =>
    authMode === "api_key" && !hasApiKey(id) && !openAiKey && !process.env[getProviderEnvVar("openai")!]
  if (active.has("openai-codex")) {
    const [unused = [], used = []] = splitBy(accounts.get("openai") ?? [], isKeyless)
    for (const { id } of unused) {
      logger.info(
        `[provider-sync] Removing unconfigured OpenAI API key account "${id}" (OAuth uses openai-codex)`,
      )
      deleteProviderAccount(id)
    }
    if (used.length) accounts.set("openai", used)
    else if (!openAiKey) active.delete("openai")
  }
  active.delete(imageRelayKey)

  return [...active].flatMap(key => {
    const account = keepLatest(key, accounts.get(key) ?? []) ?? seed(key, snapshot)
    return account
      ? [withCatalog(account, key, readCatalog(snapshot.providers[key]), snapshot.defaultModel)]
      : []
  })
}

function keepLatest(key: string, group: ProviderAccount[]): ProviderAccount | undefined {
  // MiniMax's two regions share a provider key. The Chinese one, whose vendor id differs from that key, is the rarer
  // choice and wins.
  const renamed = group.filter(({ vendorId }) => vendorId !== key)
  const [kept] = (renamed.length ? renamed : group).toSorted((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))
  if (!kept) return undefined
  for (const { id } of group) {
    if (id === kept.id) continue
    logger.info(`[provider-sync] Removing orphaned account "${id}" for key "${key}" (keeping "${kept.id}")`)
    if (getDefaultProviderAccountId() === id) setDefaultProviderAccount(kept.id)
    deleteProviderAccount(id)
  }
  return kept
}

function seed(key: string, { providers, defaultModel }: ProvidersSnapshot): ProviderAccount | undefined {
  const entry = providers[key]
  if (!entry) return undefined
  const { account, apiKey } = accountFromEntry(key, entry, defaultModel)
  saveProviderAccount(account)
  if (apiKey && !hasProviderSecret(account.id)) storeApiKey(account.id, apiKey)
  logger.info(`[provider-sync] Seeded provider account "${account.id}" from brantlix.json`)
  return account
}

function splitBy<T>(items: T[], test: (item: T) => boolean): [T[], T[]] {
  return [items.filter(test), items.filter(item => !test(item))]
}
