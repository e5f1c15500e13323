import { join } from "node:path"
import { app } from "#shell"
import type { ProviderAccount, ProviderConfig } from "../../../common/provider-account.ts"
import { fieldsOf } from "../../core/plain-object.ts"
import { type JsonStore, openJsonStore } from "../../core/settings/json-store.ts"
import { providerToAccount } from "./legacy-form.ts"

export type ProviderSecret =
  | { type: "api_key"; accountId: string; apiKey: string }
  | { type: "local"; accountId: string; apiKey?: string }
  | OAuthSecret

export interface OAuthSecret {
  type: "oauth"
  accountId: string
  accessToken: string
  refreshToken: string
  /** In epoch milliseconds. */
  expiresAt: number
  email?: string
  /** The user's id at the vendor. */
  subject?: string
  /** Where the tokens are renewed; without it at the vendor's usual place. */
  tokenUrl?: string
}

export interface ProviderStore {
  schemaVersion: number
  /** What earlier versions had in place of accounts. Read once, then empty. */
  providers: Record<string, ProviderConfig>
  providerAccounts: Record<string, ProviderAccount>
  /** The keys among the secrets once more, where earlier versions look for them. */
  apiKeys: Record<string, string>
  /** Their secret texts are sealed. */
  providerSecrets: Record<string, ProviderSecret>
  /** The default's id twice, for the same reason. */
  defaultProvider: string | null
  defaultProviderAccountId: string | null
  /** Who was the default before. */
  formerDefaultAccountId?: string | null
}

const schemaVersion = 2

let opened: JsonStore<ProviderStore> | undefined

/** A fresh copy of everything. */
export function readProviderStore(): ProviderStore {
  opened ??= openJsonStore(join(app.getPath("userData"), "tessro-providers.json"))
  const stored = opened.read()
  const store: ProviderStore = {
    schemaVersion: 0,
    defaultProvider: null,
    defaultProviderAccountId: null,
    ...stored,
    providers: recordsIn(stored.providers),
    providerAccounts: recordsIn(stored.providerAccounts),
    apiKeys: recordsIn(stored.apiKeys),
    providerSecrets: recordsIn(stored.providerSecrets),
  }
  if (takeOverOlderRecords(store)) opened.write(store)
  return store
}

/** A text editor may have left anything in their place. */
const recordsIn = <T>(value?: Record<string, T>) => fieldsOf(value) as Record<string, T>

/** Read, changed and written in one step. */
export function changeProviderStore(change: (store: ProviderStore) => void): void {
  const store = readProviderStore()
  change(store)
  opened!.write(store)
}

function takeOverOlderRecords(store: ProviderStore): boolean {
  const records = Object.values(store.providers)
  if (store.schemaVersion >= schemaVersion && !records.length) return false
  for (const record of records) {
    const isDefault = record.id === store.defaultProvider
    store.providerAccounts[record.id] ??= { ...providerToAccount(record), isDefault }
  }
  store.defaultProviderAccountId ??= store.defaultProvider
  store.providers = {}
  store.schemaVersion = Math.max(store.schemaVersion, schemaVersion)
  return true
}
