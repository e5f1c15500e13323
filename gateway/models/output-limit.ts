import type { ModelSettings } from "./resolve-model.ts"

const defaultLimit = 32_768
const miniMaxLimit = 131_072

const miniMaxHosts = /\/\/api\.minimaxi?\.(io|com|chat)\b/
const miniMaxModels = ["minimax-m2.7", "minimax-m2.7-highspeed"]

/**
 * Returns the maximum number of tokens in a reply, or undefined to let the provider decide. Anthropic's API requires
 * one, and a low one keeps the model from writing longer files.
 */
export function outputLimit(settings: ModelSettings): number | undefined {
  const { entry, model } = settings
  const configuredLimit = [model.maxTokens, entry.maxTokens].find(
    count => count && Number.isFinite(count) && count >= 1,
  )
  if (configuredLimit) return Math.floor(configuredLimit)
  if (entry.api !== "anthropic-messages") return undefined
  return isMiniMax(settings) ? miniMaxLimit : defaultLimit
}

function isMiniMax({ provider, id, entry }: ModelSettings): boolean {
  const key = provider.toLowerCase()
  return (
    key === "minimax" ||
    key.startsWith("minimax-portal") ||
    miniMaxHosts.test(entry.baseUrl?.toLowerCase() ?? "") ||
    miniMaxModels.includes(id.toLowerCase())
  )
}
