import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { vendorUrl } from "../endpoints.ts"

/** Tokens of a reply, for models without a limit in the settings. */
const usualMaxTokens = 32_768
const miniMaxMaxTokens = 131_072

const miniMaxModels = ["minimax-m2.7", "minimax-m2.7-highspeed"]

/**
 * Sets missing output limits, which Anthropic's API requires in each request: a low one would truncate long replies.
 * Returns whether anything has changed.
 */
export function ensureAnthropicMaxTokens(entry: JsonObject, key: string): boolean {
  if (entry.api !== "anthropic-messages") return false
  const before = JSON.stringify(entry)
  const models = Array.isArray(entry.models) ? entry.models.filter(isPlainObject) : []
  const defaults = models.map(model => defaultFor(key, entry, model.id))
  for (const [index, model] of models.entries()) {
    model.maxTokens = isLimit(model.maxTokens) ? Math.floor(model.maxTokens) : defaults[index]
  }
  if (!isLimit(entry.maxTokens)) {
    entry.maxTokens = defaults.length ? Math.max(...defaults) : defaultFor(key, entry, undefined)
  }
  return JSON.stringify(entry) !== before
}

/** Returns the provider keys of the changed entries. */
export function ensureAnthropicMaxTokensAll(config: JsonObject): string[] {
  const providers = valueAt(config, "models.providers")
  const changed = Object.entries(isPlainObject(providers) ? providers : {}).flatMap(([key, entry]) =>
    isPlainObject(entry) && ensureAnthropicMaxTokens(entry, key) ? [key] : [],
  )
  for (const key of changed) {
    console.log(`[brantlix-auth] Ensured anthropic-messages maxTokens defaults for models.providers.${key}`)
  }
  return changed
}

const isLimit = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value >= 1

const defaultFor = (key: string, entry: JsonObject, modelId: unknown) =>
  isMiniMaxModel(key, entry, modelId) ? miniMaxMaxTokens : usualMaxTokens

function isMiniMaxModel(key: string, { baseUrl }: JsonObject, modelId: unknown): boolean {
  const name = key.toLowerCase()
  const address = String(baseUrl ?? "").toLowerCase()
  const hosts = [vendorUrl("minimax-portal"), vendorUrl("minimax-portal-cn")].map(url => new URL(url).host)
  return (
    name === "minimax" ||
    name.startsWith("minimax-portal") ||
    hosts.some(host => address.includes(host)) ||
    miniMaxModels.includes(String(modelId).toLowerCase())
  )
}
