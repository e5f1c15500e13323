import { join } from "node:path"
import { app } from "#shell"
import { fieldsOf } from "../../../common/plain-object.ts"
import type { ProviderAccount, ProviderConfig } from "../../../common/provider-account.ts"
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
  /** The URL that renews the tokens. Undefined for the vendor's usual one. */
  tokenUrl?: string
}

export interface ProviderStore {
  schemaVersion: number
  /** The accounts of earlier versions. Converted once, then empty. */
  providers: Record<string, ProviderConfig>
  providerAccounts: Record<string, ProviderAccount>
  /** A copy of the API keys in `providerSecrets`, where earlier versions look for them. */
  apiKeys: Record<string, string>
  /** Keys and tokens are encrypted if the desktop has a key ring. */
  providerSecrets: Record<string, ProviderSecret>
  /** A copy of `defaultProviderAccountId`, where earlier versions look for it. */
  defaultProvider: string | null
  defaultProviderAccountId: string | null
  /** The default account before the current one. */
  formerDefaultAccountId?: string | null
}

const schemaVersion = 2

let opened: JsonStore<ProviderStore> | undefined

/** Returns a new copy of the whole store. */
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
  if (migrateLegacyRecords(store)) opened.write(store)
  return store
}

/** Returns {} for anything but an object: a text editor may have left that. */
const recordsIn = <T>(value?: Record<string, T>) => fieldsOf(value) as Record<string, T>

/** Reads, changes and writes the store synchronously, so no change gets lost. */
export function changeProviderStore(change: (store: ProviderStore) => void): void {
  const store = readProviderStore()
  change(store)
  opened!.write(store)
}

function migrateLegacyRecords(store: ProviderStore): boolean {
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
