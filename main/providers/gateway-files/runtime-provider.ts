import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { JsonObject } from "../../../common/plain-object.ts"
import { platformAccountId } from "../../../common/platform-account.ts"
import type { GatewayApiProtocol, ProviderAccount } from "../../../common/provider-account.ts"
import { getPlatformApiKey } from "../../lumarix/key-store.ts"
import { isCustomLike } from "../accounts/legacy-form.ts"
import { getApiKey, hasApiKey } from "../accounts/provider-secrets.ts"
import { vendorUrl } from "../endpoints.ts"
import { readTimeoutSeconds, setupModelProxyRoute } from "../model-proxy/provider-routes.ts"
import { getProviderConfig } from "../vendors.ts"
import { normalizeProviderBaseUrl } from "./base-url.ts"
import { buildModelEntry, collectModelIds, type ModelEntry } from "./model-entries.ts"

/** An account in the form of the gateway's files. */
export interface RuntimeProvider {
  providerKey: string
  name: string
  api: GatewayApiProtocol
  /** Whether the account has no protocol of its own. */
  isApiGuessed: boolean
  /** The provider's own URL, or the one that leads to it through the model-request proxy. */
  baseUrl: string
  /** A key, the variable that holds one, or the placeholder for a sign-in. "" removes the stored one. */
  apiKey?: string
  authHeader?: true
  headers?: Record<string, string>
  request?: JsonObject
  models: ModelEntry[]
  /** Whether the user wrote the entry by hand. It then keeps what the account doesn't have. */
  isHandWritten: boolean
}

/** The placeholder for a key: the tokens are in the agents' credentials. */
const signInPlaceholder = "minimax-oauth"

/** Returns undefined if the account lacks something, such as a base URL. */
export async function resolveRuntimeProvider(account: ProviderAccount): Promise<RuntimeProvider | undefined> {
  const { id, vendorId, authMode = "api_key" } = account
  const key = runtimeProviderKey(account)
  const access = accessOf(account, key)
  if (!access.api || !access.baseUrl) return undefined
  const { api } = access
  const baseUrl = normalizeProviderBaseUrl(account, access.baseUrl, api)
  return {
    ...access,
    api,
    isApiGuessed: !account.apiProtocol,
    providerKey: key,
    name: account.label,
    baseUrl: await setupModelProxyRoute({ vendorId, authMode, runtimeKey: key, baseUrl }),
    request:
      id === platformAccountId
        ? undefined
        : { timeoutSeconds: account.baseUrl ? readTimeoutSeconds : 180, ...account.request },
    models: collectModelIds(account).map(model => buildModelEntry(account, model)),
    isHandWritten: Boolean(account.metadata?.runtimeKey),
  }
}

type Access = Partial<Pick<RuntimeProvider, "api" | "baseUrl" | "apiKey" | "authHeader" | "headers">>

function accessOf(account: ProviderAccount, key: string): Access {
  const { id, vendorId, headers } = account
  if (key === "openai-codex") {
    return { api: "openai-codex-responses", baseUrl: vendorUrl("openai"), apiKey: "", headers }
  }
  const vendor = getProviderConfig(vendorId)
  const keepsWrittenKey = account.metadata?.runtimeKey !== undefined && !hasApiKey(id)
  const baseUrl = account.baseUrl || vendor?.baseUrl
  if (key === "minimax-portal" && !hasApiKey(id)) {
    return { api: "anthropic-messages", baseUrl, apiKey: signInPlaceholder, authHeader: true, headers }
  }
  return {
    api: account.apiProtocol ?? (isCustomLike(vendorId) ? "openai-completions" : vendor?.api),
    baseUrl,
    apiKey: isCustomLike(vendorId) ? keyOf(id) : keepsWrittenKey ? undefined : vendor?.apiKeyEnv,
    headers: headers ?? vendor?.headers,
  }
}

function keyOf(accountId: string): string | undefined {
  return (accountId === platformAccountId && getPlatformApiKey()) || getApiKey(accountId)?.trim() || undefined
}
