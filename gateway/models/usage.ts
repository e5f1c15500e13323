import type { Usage } from "../protocol/messages.ts"
import type { StreamPart } from "./language-model.ts"
import type { ModelSettings } from "./resolve-model.ts"

type ProviderUsage = Extract<StreamPart, { type: "finish" }>["usage"]

/** Converts the SDK's token counts, and adds the cost. Returns undefined if the provider reports no usage. */
export function toUsage(
  { inputTokens, outputTokens }: ProviderUsage,
  cost: ModelSettings["model"]["cost"],
): Usage | undefined {
  if (inputTokens.total === undefined && outputTokens.total === undefined) return undefined
  const { cacheRead = 0, cacheWrite = 0, total = 0 } = inputTokens
  const input = inputTokens.noCache ?? Math.max(0, total - cacheRead - cacheWrite)
  const output = outputTokens.total ?? 0
  const usage = { input, output, cacheRead, cacheWrite, totalTokens: input + output + cacheRead + cacheWrite }
  if (!cost) return usage
  const dollars =
    (input * (cost.input ?? 0) +
      output * (cost.output ?? 0) +
      cacheRead * (cost.cacheRead ?? 0) +
      cacheWrite * (cost.cacheWrite ?? 0)) /
    1_000_000
  return { ...usage, cost: { total: dollars } }
}
