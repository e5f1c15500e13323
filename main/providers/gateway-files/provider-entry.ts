import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { type GatewayApiProtocol, gatewayApiProtocols } from "../../../common/provider-account.ts"
import { pinEmbeddedAgentRuntime } from "../../gateway/config/agent-runtime.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { ensureAnthropicMaxTokens } from "./max-tokens.ts"
import type { RuntimeProvider } from "./runtime-provider.ts"

export class InvalidApiProtocolError extends Error {
  override readonly name = "InvalidApiProtocolError"
  readonly api: unknown
  readonly providerKey: string | undefined

  constructor(api: unknown, providerKey?: string) {
    const provider = providerKey ? ` for provider "${providerKey}"` : ""
    const expected = gatewayApiProtocols.join(", ")
    super(`Invalid Brantlix api protocol${provider}: ${JSON.stringify(api)}. Expected one of: ${expected}.`)
    this.api = api
    this.providerKey = providerKey
  }
}

export function isGatewayApiProtocol(api: unknown): boolean {
  return (gatewayApiProtocols as readonly unknown[]).includes(api)
}

export function assertGatewayApiProtocol(api: unknown, providerKey?: string): void {
  if (!isGatewayApiProtocol(api)) throw new InvalidApiProtocolError(api, providerKey)
}

/** Rejects if the gateway's configuration is corrupt. To be called before anything is written to other files. */
export const requireGatewayConfig = () => updateGatewayConfigRaw(() => false)

/** Returns the providers of a configuration, by provider key. A key may contain dots. */
export function providerEntries(config: JsonObject): JsonObject {
  const providers = valueAt(config, "models.providers")
  return isPlainObject(providers) ? providers : {}
}

/** Writes the provider into the configuration. Fields that only the gateway or the user has set stay. */
export function upsertModelsProviderEntry(config: JsonObject, provider: RuntimeProvider): void {
  const { providerKey, name, baseUrl, headers, request, isHandWritten } = provider
  assertGatewayApiProtocol(provider.api, providerKey)
  const existing = fieldsOf(providerEntries(config)[providerKey])
  const entry: JsonObject = { ...existing, name, baseUrl, api: protocolOf(config, provider) }
  const models = provider.models.map(model => ({ ...model }))
  entry.models = isHandWritten ? mergeModels(existing.models, models) : models
  if (provider.apiKey !== undefined) setOrDelete(entry, "apiKey", provider.apiKey)
  if (headers) setOrDelete(entry, "headers", headers)
  if (request) entry.request = isHandWritten ? { ...request, ...(existing.request as object) } : request
  if (provider.authHeader) entry.authHeader = true
  else if (!isHandWritten) delete entry.authHeader
  ensureAnthropicMaxTokens(entry, providerKey)
  setAt(config, "models.providers", { ...providerEntries(config), [providerKey]: entry })
  pinEmbeddedAgentRuntime(config)
}

/** Returns the provider's protocol. An entry written by hand keeps its own, unless the account has one. */
export function protocolOf(config: JsonObject, provider: RuntimeProvider): GatewayApiProtocol {
  const { api, baseUrl } = fieldsOf(providerEntries(config)[provider.providerKey])
  // The gateway's default for an entry with a URL, whatever the vendor's own protocol is.
  const writtenApi = api ?? (baseUrl ? "openai-completions" : undefined)
  const keepsApi = provider.isHandWritten && provider.isApiGuessed && isGatewayApiProtocol(writtenApi)
  return keepsApi ? (writtenApi as GatewayApiProtocol) : provider.api
}

function setOrDelete(entry: JsonObject, field: string, value: string | object): void {
  if (Object.keys(value).length) entry[field] = value
  else delete entry[field]
}

/** The first model with an id wins, so the user's own entry for it stays. */
function mergeModels(existing: unknown, added: JsonObject[]): JsonObject[] {
  const seen = new Set<unknown>([undefined])
  const all = [...(Array.isArray(existing) ? existing.filter(isPlainObject) : []), ...added]
  return all.filter(({ id }) => !seen.has(id) && seen.add(id))
}
