import type { ModelSettings } from "../resolve.ts"
import { toEvents } from "./answer.ts"
import {
  type Ask,
  findContextWindow,
  forgetRoom,
  isMemoryShort,
  ollamaContextWindow,
} from "./context-window.ts"
import { tokensOf, toOllama } from "./request.ts"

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
    const ask: Ask = (path, body) =>
      send(`${api}/${path}`, body ? { ...init, body: JSON.stringify(body) } : { headers, signal })
    const known = ollamaContextWindow(settings)
    const room = known ?? (await findContextWindow(settings, ask, signal))
    if (room === undefined) return send(input, init)

    const request = toOllama(JSON.parse(String(init.body)), room)
    const tokens = Math.round(tokensOf(request))
    if (tokens > room) {
      const message = `The request has ${tokens} tokens, and the context size is ${room}`
      return Response.json({ error: message }, { status: 400 })
    }
    const answer = await ask("chat", request)
    if (!answer.ok) {
      const text = await answer.text()
      const isShort = isMemoryShort(text)
      // Less memory is free than before, but it may do for a smaller context window.
      if (isShort && known && forgetRoom(settings)) return ollamaFetch(settings, send)(input, init)
      // With Ollama's status 500, the request would be retried for minutes.
      return new Response(text, { status: isShort ? 400 : answer.status, headers: answer.headers })
    }
    const events = answer.body!.pipeThrough(new TextDecoderStream()).pipeThrough(toEvents())
    return new Response(events.pipeThrough(new TextEncoderStream()), {
      headers: { "content-type": "text/event-stream" },
    })
  }
