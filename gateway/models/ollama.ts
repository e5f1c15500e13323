import type { ModelSettings } from "./resolve.ts"

/**
 * Asked like all others, Ollama gives a model 4,096 tokens on most machines, drops the beginning of what is longer and
 * says nothing. Only its own protocol can ask for more room.
 */
const usualWindow = 16_384

export const isOllama = ({ provider, entry }: Pick<ModelSettings, "provider" | "entry">) =>
  entry.api === "ollama" || /^ollama(-|$)/.test(provider)

/** By address and model: what to ask for, nothing where the user or Ollama's cloud gives enough. */
const wanted = new Map<string, number | undefined>()

/** False for another program that somebody entered as Ollama. */
async function findWindow(send: typeof fetch, api: string, model: string, init?: RequestInit) {
  const { headers, signal } = init ?? {}
  const loaded = async () => {
    const answer = await send(`${api}/ps`, { headers, signal })
    return (parse(await answer.text()) as { models?: { model: string; context_length?: number }[] }).models
  }
  const given = (models: Awaited<ReturnType<typeof loaded>>) =>
    models?.find(one => one.model === model || one.model === `${model}:latest`)?.context_length
  const models = await loaded()
  if (!Array.isArray(models)) return false
  // Without messages it only loads the model, with as much room as its user lets it have.
  const load = () => send(`${api}/chat`, { ...init, body: JSON.stringify({ model, messages: [] }) })
  const size =
    given(models) ??
    (await load()
      .then(answer => answer.text())
      .then(loaded)
      .then(given))
  wanted.set(`${api} ${model}`, size && size < usualWindow ? usualWindow : undefined)
  return true
}

type Part = { type: string; text?: string; image_url?: { url: string } }
type Call = { id?: string; function: { name: string; arguments: string } }
type Sent = {
  role: string
  content?: string | Part[] | null
  reasoning_content?: string
  tool_calls?: Call[]
  tool_call_id?: string
}
type Request = {
  model: string
  messages: Sent[]
  max_tokens?: number
  temperature?: number
  tools?: object[]
}
type Line = {
  error?: string
  done?: boolean
  done_reason?: string
  prompt_eval_count?: number
  eval_count?: number
  message?: {
    content?: string
    thinking?: string
    tool_calls?: { function: { name: string; arguments: object } }[]
  }
}

/** Translates requests in the form of OpenAI, and their answers. */
export function ollamaFetch(send: typeof fetch): typeof fetch {
  return async (input, init) => {
    const { messages, max_tokens, temperature, tools, model } = JSON.parse(String(init?.body)) as Request
    const api = String(input).replace(/(\/v1)?\/chat\/completions$/, "/api")
    const name = `${api} ${model}`
    if (!wanted.has(name) && !(await findWindow(send, api, model, init))) return send(input, init)
    const num_ctx = wanted.get(name)
    const options = { num_ctx, num_predict: max_tokens, temperature }
    const body = JSON.stringify({
      model,
      messages: messages.map(message => toOllama(message, messages)),
      tools,
      stream: true,
      options,
    })
    const answer = await send(`${api}/chat`, { ...init, body })
    if (!answer.ok || !answer.body) {
      const text = await answer.text()
      const { error } = parse(text)
      return Response.json({ error: { message: error ?? text } }, answer)
    }
    const events = answer.body.pipeThrough(new TextDecoderStream()).pipeThrough(toEvents())
    return new Response(events.pipeThrough(new TextEncoderStream()), {
      headers: { "content-type": "text/event-stream" },
    })
  }
}

function parse(text: string): Line {
  try {
    return Object(JSON.parse(text))
  } catch {
    return {}
  }
}

function toOllama({ role, content, reasoning_content, tool_calls, tool_call_id }: Sent, all: Sent[]) {
  const calls = tool_call_id ? all.flatMap(message => message.tool_calls ?? []) : []
  const parts = typeof content === "string" ? [{ type: "text", text: content }] : ((content ?? []) as Part[])
  const images = parts.flatMap(({ image_url }) => image_url?.url.split(",", 2)[1] ?? [])
  return {
    role,
    content: parts.flatMap(({ text }) => text ?? []).join("\n"),
    thinking: reasoning_content,
    images: images.length > 0 ? images : undefined,
    tool_call_id,
    tool_name: calls.findLast(({ id }) => id === tool_call_id)?.function.name,
    tool_calls: tool_calls?.map(call => ({
      id: call.id,
      function: { name: call.function.name, arguments: JSON.parse(call.function.arguments || "{}") },
    })),
  }
}

/** Lines of JSON become server-sent events. */
function toEvents(): TransformStream<string, string> {
  let rest = ""
  let calls = 0
  const event = (line: Line) => {
    if (line.error) return { error: { message: line.error } }
    const { content, thinking, tool_calls } = line.message ?? {}
    const delta = {
      content,
      reasoning_content: thinking,
      tool_calls: tool_calls?.map(({ function: { name, arguments: given } }) => ({
        index: calls,
        id: `call_${calls++}_${crypto.randomUUID()}`,
        type: "function",
        function: { name, arguments: JSON.stringify(given) },
      })),
    }
    const reason = line.done_reason === "stop" && calls > 0 ? "tool_calls" : line.done_reason
    const { prompt_eval_count: input = 0, eval_count: output = 0 } = line
    return {
      choices: [{ index: 0, delta, finish_reason: line.done ? reason : null }],
      usage: line.done
        ? { prompt_tokens: input, completion_tokens: output, total_tokens: input + output }
        : undefined,
    }
  }
  const put = (line: string, to: TransformStreamDefaultController<string>) => {
    if (line.trim()) to.enqueue(`data: ${JSON.stringify(event(parse(line)))}\n\n`)
  }
  return new TransformStream({
    transform(piece, to) {
      const lines = (rest + piece).split("\n")
      rest = lines.pop()!
      for (const line of lines) put(line, to)
    },
    flush: to => put(rest, to),
  })
}
