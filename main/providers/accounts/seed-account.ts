import { parseModelRef, storedModelName } from "../../../common/model-refs.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { ProviderAccount, ProviderApiProtocol } from "../../../common/provider-account.ts"
import { trimmedText } from "../../core/text-of.ts"
import { vendorUrl } from "../endpoints.ts"
import { normalizeProviderBaseUrl } from "../gateway-files/base-url.ts"
import { leadsToProxy } from "../gateway-files/lost-base-urls.ts"
import { getProviderRegistryEntry } from "../vendors.ts"
import { getProviderAccount } from "./account-records.ts"
import { readCatalog } from "./model-catalog.ts"

const accountProtocols: readonly unknown[] = [
  "openai-completions",
  "openai-responses",
  "anthropic-messages",
] satisfies ProviderApiProtocol[]

export interface SeededAccount {
  account: ProviderAccount
  /** A key that the configuration contains in the clear. */
  apiKey: string | undefined
}

/**
 * Creates the account for a provider that only the gateway's configuration contains, because the user wrote it there by
 * hand.
 */
export function accountFromEntry(key: string, entry: JsonObject, defaultModel: string | null): SeededAccount {
  const apiKey = literalKey(entry.apiKey)
  const vendorId = vendorOf(key, entry)
  const vendor = getProviderRegistryEntry(vendorId)
  const now = new Date().toISOString()
  const account: ProviderAccount = {
    id: freeId(key),
    vendorId,
    label: trimmedText(entry.name) ?? vendor?.name ?? key.charAt(0).toUpperCase() + key.slice(1),
    authMode: vendorId === "custom" ? (apiKey ? "api_key" : "local") : (vendor?.defaultAuthMode ?? "api_key"),
    baseUrl: baseUrlOf(key, entry) ?? vendor?.providerConfig?.baseUrl,
    apiProtocol: accountProtocols.includes(entry.api) ? (entry.api as ProviderApiProtocol) : undefined,
    headers: isPlainObject(entry.headers) ? (entry.headers as Record<string, string>) : undefined,
    model: modelOf(key, entry, defaultModel) ?? vendor?.defaultModelId,
    enabled: true,
    isDefault: false,
    metadata: { runtimeKey: key },
    createdAt: now,
    updatedAt: now,
  }
  return { apiKey, account: key === "openai-codex" ? { ...account, authMode: "oauth_browser" } : account }
}

/**
 * With the protocol "ollama", the gateway adds "/v1" to the base URL. An account can't have that protocol, so its URL
 * needs the version.
 */
function baseUrlOf(key: string, entry: JsonObject): string | undefined {
  const { baseUrl, api } = entry
  if (typeof baseUrl !== "string" || leadsToProxy(key, entry)) return undefined
  return api === "ollama"
    ? normalizeProviderBaseUrl({ vendorId: "ollama" }, baseUrl, "openai-completions")
    : baseUrl
}

function vendorOf(key: string, { baseUrl }: JsonObject): string {
  if (key === "openai-codex") return "openai"
  const chinese = new URL(vendorUrl("minimax-portal-cn")).host
  if (key === "minimax-portal" && String(baseUrl).toLowerCase().includes(chinese)) return "minimax-portal-cn"
  return getProviderRegistryEntry(key) ? key : "custom"
}

function modelOf(key: string, entry: JsonObject, defaultModel: string | null): string | undefined {
  if (defaultModel && parseModelRef(defaultModel)?.providerKey === key) return defaultModel
  const [first] = readCatalog(entry)
  return first && storedModelName(first.id, key)
}

/**
 * Returns the key that an entry contains. Returns undefined if the entry names an environment variable instead, or has
 * the placeholder for a sign-in.
 */
function literalKey(apiKey: unknown): string | undefined {
  if (typeof apiKey !== "string" || apiKey === "minimax-oauth") return undefined
  return isVariableName(apiKey) ? undefined : apiKey.trim() || undefined
}

/**
 * Whether the text names an environment variable. The gateway takes the value of any variable that is set, whatever its
 * name. One that isn't set is recognised by a name like `ACME_API_KEY`.
 */
const isVariableName = (text: string) =>
  Object.hasOwn(process.env, text) || /^[A-Z][A-Z0-9]*(_[A-Z0-9]+)+$/.test(text)

/** Returns an unused id: an existing account with this id, such as a sign-in, isn't replaced. */
function freeId(key: string): string {
  let id = key
  for (let number = 2; getProviderAccount(id); number++) id = `${key}-${number}`
  return id
}
