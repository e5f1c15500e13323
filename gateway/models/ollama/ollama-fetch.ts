import type { ModelSettings } from "../resolve-model.ts"
import { tokensOf, toOllama } from "./convert-request.ts"
import { toEvents } from "./convert-response.ts"
import {
  clearCachedWindow,
  findContextWindow,
  isMemoryShort,
  ollamaContextWindow,
  type SendRequest,
} from "./find-context-window.ts"

export const isOllama = ({ provider, entry }: Pick<ModelSettings, "provider" | "entry">) =>
  entry.api === "ollama" || /^ollama(-|$)/.test(provider) || URL.parse(entry.baseUrl ?? "")?.port === "11434"

/**
 * Translates OpenAI's requests to Ollama's own API, the only one that can enlarge the context window. Other programs
 * that were entered as Ollama get them unchanged.
 */
export const ollamaFetch =
  (settings: ModelSettings, send: typeof fetch): typeof fetch =>
  async (input, init = {}) => {
    const api = String(input).replace(/(\/v1|\/api)?\/chat\/completions$/, "/api")
    const { headers, signal } = init
    const sendRequest: SendRequest = (path, body) =>
      send(`${api}/${path}`, body ? { ...init, body: JSON.stringify(body) } : { headers, signal })
    const cachedWindow = ollamaContextWindow(settings)
    const window = cachedWindow ?? (await findContextWindow(settings, sendRequest, signal))
    if (window === undefined) return send(input, init)

    const request = toOllama(JSON.parse(String(init.body)), window)
    const tokens = Math.round(tokensOf(request))
    if (tokens > window) {
      const message = `The request has ${tokens} tokens, and the context size is ${window}`
      return Response.json({ error: message }, { status: 400 })
    }
    const response = await sendRequest("chat", request)
    if (!response.ok) {
      const text = await response.text()
      const lacksMemory = isMemoryShort(text)
      // Less memory is free than before, but it may do for a smaller context window.
      if (lacksMemory && cachedWindow && clearCachedWindow(settings))
        return ollamaFetch(settings, send)(input, init)
      // With Ollama's status 500, the request would be retried for minutes.
      return new Response(text, { status: lacksMemory ? 400 : response.status, headers: response.headers })
    }
    const events = response.body!.pipeThrough(new TextDecoderStream()).pipeThrough(toEvents())
    return new Response(events.pipeThrough(new TextEncoderStream()), {
      headers: { "content-type": "text/event-stream" },
    })
  }
