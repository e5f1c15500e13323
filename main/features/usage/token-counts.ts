import type { TokenUsageEntry } from "../../../common/host/usage.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

const counts = ["inputTokens", "outputTokens", "cacheReadTokens", "cacheWriteTokens", "totalTokens"] as const

type TokenCounts = Pick<TokenUsageEntry, "usageStatus" | "costUsd" | (typeof counts)[number]>

/** The names of each count, which differ between providers. */
const fieldNames: Record<(typeof counts)[number], string[]> = {
  inputTokens: [
    "input",
    "promptTokens",
    "prompt_tokens",
    "input_tokens",
    "inputTokenCount",
    "input_token_count",
    "promptTokenCount",
    "prompt_token_count",
  ],
  outputTokens: [
    "output",
    "completionTokens",
    "completion_tokens",
    "output_tokens",
    "outputTokenCount",
    "output_token_count",
    "completionTokenCount",
    "completion_token_count",
  ],
  cacheReadTokens: [
    "cacheRead",
    "cache_read",
    "cacheReadTokens",
    "cache_read_tokens",
    "cacheReadTokenCount",
    "cache_read_token_count",
  ],
  cacheWriteTokens: [
    "cacheWrite",
    "cache_write",
    "cacheWriteTokens",
    "cache_write_tokens",
    "cacheWriteTokenCount",
    "cache_write_token_count",
  ],
  totalTokens: ["total", "totalTokens", "total_tokens", "totalTokenCount", "total_token_count"],
}

const none = {
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  cacheWriteTokens: 0,
  totalTokens: 0,
}

/** Reads the `usage` field of a reply. Returns undefined if there is none, and zeros if it is empty or invalid. */
export function extractTokenUsage(usage: unknown): TokenCounts | undefined {
  if (usage === undefined) return undefined
  if (!isPlainObject(usage)) return { usageStatus: "error", ...none }

  const found = counts.map(count => firstNumericField(usage, fieldNames[count]))
  const costUsd = firstNumericField(fieldsOf(usage.cost), ["total"])
  if (costUsd === undefined && found.every(count => count === undefined)) {
    return { usageStatus: "missing", ...none }
  }
  const [inputTokens = 0, outputTokens = 0, cacheReadTokens = 0, cacheWriteTokens = 0, total] = found
  return {
    usageStatus: "available",
    inputTokens,
    outputTokens,
    cacheReadTokens,
    cacheWriteTokens,
    totalTokens: total ?? inputTokens + outputTokens + cacheReadTokens + cacheWriteTokens,
    ...(costUsd !== undefined && { costUsd }),
  }
}

function firstNumericField(record: JsonObject, names: readonly string[]): number | undefined {
  for (const name of names) {
    const value = toFiniteNumber(record[name])
    if (value !== undefined) return value
  }
  return undefined
}

/** Accepts a number, or a text that contains one. */
export function toFiniteNumber(value: unknown): number | undefined {
  const number = typeof value === "string" && value.trim() ? Number(value) : value
  return typeof number === "number" && Number.isFinite(number) ? number : undefined
}
