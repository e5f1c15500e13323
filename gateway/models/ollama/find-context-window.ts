import { referenceTo } from "../model.ts"
import type { ModelSettings } from "../resolve-model.ts"

/** Tokens. With a smaller context window, a chat is compacted again and again. */
const defaultWindow = 16_384
const minWindow = 4096
const retryAfterMs = 3_600_000

/** The context window that Ollama gives to each model. Lost when the gateway ends. */
const contextWindows = new Map<string, number>()

type Named = Pick<ModelSettings, "provider" | "id">
type OllamaModel = Pick<ModelSettings, "provider" | "id" | "entry">

/** Returns undefined if `findContextWindow` hasn't found it yet, or the server isn't Ollama. */
export const ollamaContextWindow = (model: Named) => contextWindows.get(referenceTo(model))
export const clearCachedWindow = (model: Named) => contextWindows.delete(referenceTo(model))

const reportedModels = new Set<string>()

/** Returns true once for each model with a small context window, so that the user is told. */
export function shouldReportSmallWindow(model: Named): boolean {
  const name = referenceTo(model)
  if (reportedModels.has(name) || (contextWindows.get(name) ?? Infinity) >= defaultWindow) return false
  reportedModels.add(name)
  return true
}

/** Sends a request to a path of Ollama's API: POST with a body, GET without. */
export type SendRequest = (path: string, body?: object) => Promise<Response>

const pendingSearches = new Map<string, Promise<unknown>>()

/**
 * Finds out a model's context window, one search at a time (a lock): two would reload the model in turn, and each would
 * measure what the other has set.
 */
export async function findContextWindow(
  model: OllamaModel,
  sendRequest: SendRequest,
  signal?: AbortSignal | null,
) {
  const name = referenceTo(model)
  while (pendingSearches.has(name)) await waitForSearch(pendingSearches.get(name)!, signal)
  if (contextWindows.has(name)) return contextWindows.get(name)
  const search = enlargeContextWindow(model, sendRequest)
  const isOver = () => void pendingSearches.delete(name)
  pendingSearches.set(name, search.then(isOver, isOver))
  return await search
}

/** Waits for a search, and rejects if the signal aborts first. */
async function waitForSearch(search: Promise<unknown>, signal?: AbortSignal | null) {
  signal?.throwIfAborted()
  const stopped = Promise.withResolvers<never>()
  const stop = () => stopped.reject(signal?.reason)
  signal?.addEventListener("abort", stop)
  try {
    await Promise.race([search, stopped.promise])
  } finally {
    signal?.removeEventListener("abort", stop)
  }
}

/**
 * On most machines Ollama gives a model a context window of 4,096 tokens, and silently drops the beginning of anything
 * longer. A larger one that the user has set stays. Otherwise this requests the usual one, or as much of it as the
 * memory allows.
 *
 * Returns undefined if the server isn't Ollama, and Infinity if there is nothing to request, as in Ollama's cloud.
 */
async function enlargeContextWindow(
  model: OllamaModel,
  sendRequest: SendRequest,
): Promise<number | undefined> {
  if (!(await listLoaded(sendRequest))) return undefined
  const currentWindow = await load(model, sendRequest)
  // The chat request will fail as well, and show the reason.
  if (currentWindow === undefined) return Infinity
  let window = currentWindow
  for (let wanted = defaultWindow; wanted > window && wanted >= minWindow; wanted /= 2)
    window = Math.max(currentWindow, (await load(model, sendRequest, wanted)) ?? 0)
  if (!window) return Infinity
  contextWindows.set(referenceTo(model), window)
  // More memory may be free by then. Searching takes too long to do it more often.
  if (window < defaultWindow) setTimeout(() => clearCachedWindow(model), retryAfterMs).unref()
  return window
}

/** Loads a model and returns its context window: 0 if there is too little memory, undefined if it failed. */
async function load(
  { id: model, entry }: OllamaModel,
  sendRequest: SendRequest,
  num_ctx?: number,
): Promise<number | undefined> {
  // Without messages Ollama only loads the model. `keep_alive` overrides a setting that unloads it at once, before it
  // can be listed.
  const response = await sendRequest("chat", { model, messages: [], options: { num_ctx }, keep_alive: "5m" })
  if (isMemoryShort(await response.text())) return 0
  if (!response.ok) return undefined
  const loaded = (await listLoaded(sendRequest))?.find(one => withTag(one.model) === withTag(model))
  // A model in Ollama's cloud is never listed. A local one that is missing has just been unloaded for another chat.
  const isInCloud = model.endsWith("cloud") || URL.parse(entry.baseUrl ?? "")?.hostname === "ollama.com"
  if (!loaded) return num_ctx ?? (isInCloud ? Infinity : 0)
  // Older versions don't report it, or add up the context windows of parallel requests.
  const size = loaded.context_length || num_ctx || 0
  return Math.min(size, num_ctx ?? size)
}

export const isMemoryShort = (text: string) =>
  /out ?of ?(\w+ ?)?memory|more system memory|(failed|unable|cannot)\b.{0,20} alloc/i.test(text)

type Loaded = { model: string; context_length?: number }

async function listLoaded(sendRequest: SendRequest): Promise<Loaded[] | undefined> {
  const response = await sendRequest("ps")
  const { models } = Object(await response.json().catch(() => undefined)) as { models?: unknown }
  return Array.isArray(models) ? models : undefined
}

const withTag = (name = "") => (name.includes(":") ? name : `${name}:latest`).toLowerCase()
