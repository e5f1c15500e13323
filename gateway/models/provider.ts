import { randomUUID } from "node:crypto"
import type { Usage } from "../protocol/messages.ts"
import { type CallOptions, type LanguageModel, prepareModel } from "./language-model.ts"
import type { Model, ModelPart, ModelRequest } from "./model.ts"
import { cutError, silentError, toModelError } from "./provider-errors.ts"
import type { ModelSettings } from "./resolve.ts"
import { toPrompt } from "./to-prompt.ts"

type StreamPart =
  Awaited<ReturnType<LanguageModel["doStream"]>>["stream"] extends ReadableStream<infer Part> ? Part : never
type ProviderUsage = Extract<StreamPart, { type: "finish" }>["usage"]

const usualSilence = 180

export function providerModel(settings: ModelSettings): Model {
  const { provider, id, model } = settings
  const takesImages = model.input?.includes("image") ?? false
  return {
    provider,
    id,
    contextWindow: model.contextWindow ?? model.maxInputTokens,
    takesImages,
    reply: (request, signal) => reply(settings, { provider, id, takesImages }, request, signal),
  }
}

/** One request. The loop of steps is not the package's: permissions and recovery hang on each step's end. */
async function* reply(
  settings: ModelSettings,
  reader: Parameters<typeof toPrompt>[1],
  request: ModelRequest,
  signal: AbortSignal,
): AsyncGenerator<ModelPart> {
  const { provider, entry, model } = settings
  const silence = (entry.request?.timeoutSeconds || usualSilence) * 1000
  const tooSilent = new AbortController()
  let timer = setTimeout(() => tooSilent.abort(), silence)
  let secret: string | undefined
  try {
    const prepared = await prepareModel(settings, silence)
    secret = prepared.secret
    const { stream } = await prepared.model.doStream({
      prompt: await toPrompt(request, reader),
      tools: request.tools.map(tool => ({ type: "function", ...tool })),
      maxOutputTokens: model.maxTokens ?? entry.maxTokens,
      providerOptions: prepared.providerOptions,
      abortSignal: AbortSignal.any([signal, tooSilent.signal]),
    } as CallOptions)
    let isWhole = false
    for await (const part of stream) {
      clearTimeout(timer)
      timer = setTimeout(() => tooSilent.abort(), silence)
      if (part.type === "error") throw part.error
      if (part.type === "finish") {
        if (part.finishReason.unified === "interrupted") throw cutError(provider)
        isWhole = true
      }
      yield* translate(part, settings)
    }
    if (!isWhole) throw cutError(provider)
  } catch (error) {
    signal.throwIfAborted()
    throw tooSilent.signal.aborted ? silentError() : toModelError(error, provider, entry.baseUrl, secret)
  } finally {
    clearTimeout(timer)
  }
}

function* translate(part: StreamPart, settings: ModelSettings): Generator<ModelPart> {
  const providerOptions = "providerMetadata" in part ? part.providerMetadata : undefined
  switch (part.type) {
    case "text-delta":
      if (part.delta) yield { type: "text", delta: part.delta }
      break
    case "reasoning-delta":
      if (part.delta) yield { type: "thought", delta: part.delta }
      break
    case "reasoning-end":
      yield { type: "thought ended", providerOptions }
      break
    case "tool-call": {
      const { toolCallId, toolName: name, input } = part
      yield { type: "tool call", id: toolCallId || randomUUID(), name, ...parseInput(input), providerOptions }
      break
    }
    case "finish": {
      const stopReason = part.finishReason.unified === "length" ? "length" : "stop"
      yield { type: "finished", stopReason, usage: toUsage(part.usage, settings.model.cost) }
    }
  }
}

/** Arguments are not repaired: the model is told what is wrong and sends them again. */
function parseInput(input: string): { arguments: Record<string, unknown>; invalid?: string } {
  try {
    const value = JSON.parse(input || "{}")
    if (value && typeof value === "object" && !Array.isArray(value)) return { arguments: value }
    return { arguments: {}, invalid: "an object is expected" }
  } catch (error) {
    return { arguments: {}, invalid: (error as Error).message }
  }
}

function toUsage(
  { inputTokens, outputTokens }: ProviderUsage,
  cost: ModelSettings["model"]["cost"],
): Usage | undefined {
  if (inputTokens.total === undefined && outputTokens.total === undefined) return undefined
  const { cacheRead = 0, cacheWrite = 0, total = 0 } = inputTokens
  const input = inputTokens.noCache ?? Math.max(0, total - cacheRead - cacheWrite)
  const output = outputTokens.total ?? 0
  const usage = { input, output, cacheRead, cacheWrite, totalTokens: input + output + cacheRead + cacheWrite }
  if (!cost) return usage
  const perMillion =
    input * (cost.input ?? 0) +
    output * (cost.output ?? 0) +
    cacheRead * (cost.cacheRead ?? 0) +
    cacheWrite * (cost.cacheWrite ?? 0)
  return { ...usage, cost: { total: perMillion / 1_000_000 } }
}
