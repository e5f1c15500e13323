import { APICallError } from "@ai-sdk/provider"
import { isObject } from "../config/parse-json.ts"
import { watchNetwork } from "../network/watch-network.ts"
import { onWaking } from "../network/watch-sleep.ts"
import { timeoutError } from "./connection-errors.ts"
import { contextWindowOf } from "./context-window.ts"
import { secretsOf, unsetVariable } from "./credentials.ts"
import { checkFinishReason, type FinishReason, reachedLimit } from "./finish-reason.ts"
import { isHosted } from "./hosted-services.ts"
import { hasOnlyNewImages } from "./image-history.ts"
import { hasResponded, recordResponse } from "./known-servers.ts"
import { type CallOptions, prepareModel, type StreamPart } from "./language-model.ts"
import { type Model, ModelError, type ModelPart, type ModelRequest, referenceTo } from "./model.ts"
import { withQuirks } from "./model-quirks.ts"
import { outputLimit } from "./output-limit.ts"
import { urlForDisplay } from "./parse-error.ts"
import { toModelError } from "./provider-errors.ts"
import { readTimeoutSeconds } from "./read-timeout.ts"
import type { ModelSettings } from "./resolve-model.ts"
import { textToolCalls } from "./text-tool-calls.ts"
import { newReasoningSeparator } from "./think-tags.ts"
import { type TargetModel, toPrompt } from "./to-prompt.ts"
import { imageBytes, uploadTimeoutMs } from "./upload-timeout.ts"
import { toUsage } from "./usage.ts"
import { withVisionSupport } from "./vision-support.ts"

/**
 * Milliseconds for which keep-alive messages alone extend the timeout: the model reasons without output, or the service
 * is busy.
 */
const maxKeepAliveMs = 30 * 60_000

export function providerModel(settings: ModelSettings): Model {
  const { provider, name, id, model } = settings
  const self: Model = {
    provider,
    name,
    id,
    contextWindow: model.contextWindow ?? model.maxInputTokens,
    reply: (request, signal) =>
      withVisionSupport(settings, request.messages, visionSupport =>
        withQuirks(settings, quirks => {
          const target = { provider, id, quirks, ...visionSupport, contextWindow: contextWindowOf(self) }
          return reply(settings, request, target, signal)
        }),
      ),
  }
  return self
}

/**
 * Sends one request and streams the reply. The agent loop isn't the SDK's, since permissions and recovery need to act
 * after each step.
 */
async function* reply(
  settings: ModelSettings,
  request: ModelRequest,
  target: TargetModel,
  signal: AbortSignal,
): AsyncGenerator<ModelPart> {
  const { name, entry } = settings
  const timeoutMs = readTimeoutSeconds(settings) * 1000
  const address = entry.baseUrl ?? name
  const hasNetworkChanged = watchNetwork()
  const readTimeout = new AbortController()
  const unsubscribe = onWaking(address, () => readTimeout.abort())
  let timer: NodeJS.Timeout | undefined
  let lastPart = performance.now()
  const onChunk = () => {
    if (performance.now() - lastPart > maxKeepAliveMs) return
    clearTimeout(timer)
    timer = setTimeout(() => readTimeout.abort(), timeoutMs)
  }
  let headers: Record<string, string> | undefined
  let prompt: CallOptions["prompt"] = []
  try {
    prompt = await toPrompt(request, target)
    const firstChunkTimeoutMs = timeoutMs + uploadTimeoutMs(prompt)
    timer = setTimeout(() => readTimeout.abort(), firstChunkTimeoutMs)
    const prepared = await prepareModel(settings, target.quirks, firstChunkTimeoutMs, onChunk)
    const { stream, response } = await prepared.model.doStream({
      prompt,
      tools: request.tools.map(tool => ({ type: "function", ...tool })),
      maxOutputTokens: target.quirks.has("noOutputLimit") ? undefined : outputLimit(settings),
      providerOptions: prepared.providerOptions,
      abortSignal: AbortSignal.any([signal, readTimeout.signal]),
    } as CallOptions)
    headers = response?.headers
    const metadata: ReasoningMetadata = new Map()
    let end: FinishReason | undefined
    let isEmpty = true
    let hasCalls = false
    let replyText = ""
    // Hosted services recognise the tool calls of their models. Other servers may leave some in the text.
    const mayMissCalls = !isHosted(urlForDisplay(address, headers))
    const separateReasoning = newReasoningSeparator(referenceTo(settings))
    for await (const part of stream) {
      lastPart = performance.now()
      if (part.type === "error") throw part.error
      if (part.type === "tool-call") hasCalls = true
      if (part.type === "finish") end = part.finishReason
      for (const one of translate(part, settings, metadata).flatMap(separateReasoning)) {
        if (one.type === "text" || one.type === "tool call") isEmpty = false
        if (one.type === "text") replyText += one.delta
        if (one.type === "finished" && one.stopReason === "stop" && !hasCalls && mayMissCalls)
          for (const { name, input } of textToolCalls(replyText, request.tools))
            yield { type: "tool call", name, ...parseInput(input), asText: true }
        yield one
      }
    }
    checkFinishReason(name, end, hasCalls)
    recordResponse(address, headers)
    if (isEmpty && end?.unified === "stop" && !request.allowsEmptyReply)
      throw new ModelError("unfinished", `${name} gave an empty reply`)
  } catch (error) {
    signal.throwIfAborted()
    const secrets = secretsOf(settings)
    const exchange = {
      name,
      url: entry.baseUrl,
      secrets,
      headers,
      unsetVariable: unsetVariable(settings),
      model: settings.id,
      adviceWhenGone: settings.adviceWhenGone,
      isLargeByImage:
        hasOnlyNewImages(request.messages) && imageBytes(prompt) > JSON.stringify(request).length,
    }
    const modelError = readTimeout.signal.aborted ? timeoutError() : toModelError(error, exchange)
    const errorHeaders = APICallError.isInstance(error) ? error.responseHeaders : headers
    // The model may have replied on a connection that was already dead, so a retry is always worth it.
    if (/silent|unreachable/.test(modelError.kind) && hasNetworkChanged()) {
      // After waking up, the network often takes a while. If the server accepted the request, its address is right, and
      // retries get the long period.
      if (headers || modelError.kind === "silent") recordResponse(address, errorHeaders)
      const reason = `The connection to ${name} was lost when this computer slept or its network changed`
      throw Object.assign(new ModelError("cut", reason), { hasResponded: true })
    }
    throw Object.assign(modelError, { hasResponded: hasResponded(modelError.kind, address, errorHeaders) })
  } finally {
    clearTimeout(timer)
    unsubscribe()
  }
}

/**
 * Metadata of each thought that the provider wants back, such as a signature. It can come with any chunk, even an empty
 * one.
 */
type ReasoningMetadata = Map<string, CallOptions["providerOptions"]>

function* translate(
  part: StreamPart,
  settings: ModelSettings,
  metadata: ReasoningMetadata,
): Generator<ModelPart> {
  const providerOptions = "providerMetadata" in part ? part.providerMetadata : undefined
  switch (part.type) {
    case "text-delta":
      if (part.delta) yield { type: "text", delta: part.delta }
      break
    case "reasoning-start":
    case "reasoning-delta":
    case "reasoning-end": {
      const all = merged(metadata.get(part.id), providerOptions)
      metadata.set(part.id, all)
      if (part.type === "reasoning-delta" && part.delta) yield { type: "thought", delta: part.delta }
      if (part.type === "reasoning-end") yield { type: "thought ended", providerOptions: all }
      break
    }
    case "tool-call": {
      yield { type: "tool call", name: part.toolName, ...parseInput(part.input), providerOptions }
      break
    }
    case "finish": {
      const stopReason = reachedLimit(part.finishReason) ? "length" : "stop"
      yield { type: "finished", stopReason, usage: toUsage(part.usage, settings.model.cost) }
    }
  }
}

/** Parses the arguments of a call. Doesn't repair broken ones: the model is told what is wrong and sends them again. */
function parseInput(input: string): { arguments: Record<string, unknown>; parseError?: string } {
  try {
    const value = JSON.parse(input || "{}", (_, field) =>
      typeof field === "string" ? field.toWellFormed() : field,
    )
    // Some models wrap the object in a string.
    if (typeof value === "string" && value.startsWith("{")) return parseInput(value)
    // Some models send null for what they omit.
    if (isObject(value))
      return { arguments: Object.fromEntries(Object.entries(value).filter(([, field]) => field !== null)) }
    return { arguments: {}, parseError: "an object is expected" }
  } catch (error) {
    return { arguments: {}, parseError: (error as Error).message }
  }
}

function merged(old: CallOptions["providerOptions"], more: CallOptions["providerOptions"] = {}) {
  const entries = Object.entries(more).map(([name, fields]) => [name, { ...old?.[name], ...fields }])
  return entries.length ? { ...old, ...Object.fromEntries(entries) } : old
}
