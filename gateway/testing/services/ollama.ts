/*
 * Serves a fake chat API over HTTP: it checks requests with zod schemas and streams back whatever
 * lines the caller's `reply` returns. A chat request that passes the checks sets the loaded
 * context window, is shortened to fit into it and is recorded in `asked` before `reply` sees it.
 * `/api/ps` then reports the window of the latest such request. `line` builds the objects that
 * `reply` can return.
 */
import { z } from "zod"
import { startHttpService } from "./http-service.ts"

const text = z.string().optional()
const message = z.object({
  role: z.enum(["system", "user", "assistant", "tool"]),
  content: text,
  thinking: text,
  images: z.array(z.base64()).optional(),
  tool_name: text,
  tool_calls: z
    .array(
      z.object({ function: z.object({ name: z.string(), arguments: z.record(z.string(), z.unknown()) }) }),
    )
    .optional(),
})
const parameters = z.object({
  type: z.string(),
  required: z.array(z.string()).optional(),
  properties: z.object(),
})
/**
 * Unknown keys pass the check, because `z.object` drops them instead of failing.
 */
const tool = z.object({ type: z.literal("function"), function: z.object({ name: z.string(), parameters }) })
const chatRequest = z.object({
  model: z.string(),
  messages: z.array(message),
  tools: z.array(tool).optional(),
  options: z.object({ num_ctx: z.int().optional(), num_predict: z.int().optional() }).optional(),
})
export type Message = z.infer<typeof message>

type Machine = {
  model: string
  /** Tokens. The context window that a model gets by default. */
  defaultContext: number
  /** Tokens. The largest context window that fits into the memory. */
  maxContext: number
  /** A version whose `api/ps` doesn't report a model's context window yet, and that ignores `truncate: false`. */
  isOld: boolean
  isCloud: boolean
  hasTools: boolean
}

/** Three characters for each token, as in code: prose has fewer tokens. */
const tokensIn = (messages: Message[]) => Math.ceil(JSON.stringify(messages).length / 3)

/**
 * Starts a fake Ollama with one model. It accepts and rejects what Ollama's documentation says, with the same messages.
 */
export async function startOllama(reply: (messages: Message[]) => object[], given: Partial<Machine> = {}) {
  const machine: Machine = {
    model: "qwen3:8b",
    defaultContext: 4096,
    maxContext: 100_000,
    isOld: false,
    isCloud: false,
    hasTools: true,
    ...given,
  }
  // Holds the messages as they are after shortening. Rejected requests and those without messages
  // don't get here.
  const asked: { num_ctx?: number; messages: Message[] }[] = []
  // The context window of the loaded model, in tokens. 0 means that no model is loaded, and
  // `/api/ps` then lists none.
  let loaded = 0
  const service = await startHttpService(({ path, body }) => {
    if (path === "/api/ps") {
      const model = { model: machine.model, ...(!machine.isOld && { context_length: loaded }) }
      return { models: loaded && !machine.isCloud ? [model] : [] }
    }
    if (path !== "/api/chat") return new Response("404 page not found", { status: 404 })
    const { data, error } = chatRequest.safeParse(body)
    // Names only the first problem. A first message with the role "robot" gives "json: cannot
    // unmarshal: messages.0.role".
    if (!data) return { status: 400, error: `json: cannot unmarshal: ${error.issues[0]!.path.join(".")}` }
    if (data.model !== machine.model) return { status: 404, error: `model '${data.model}' not found` }
    // An empty list of tools is rejected too, since an empty array is truthy.
    if (data.tools && !machine.hasTools) return { status: 400, error: `${data.model} does not support tools` }
    const contextWindow = data.options?.num_ctx ?? machine.defaultContext
    if (contextWindow > machine.maxContext) {
      const error = "model requires more system memory (9.9 GiB) than is available (3.1 GiB)"
      return { status: 500, error }
    }
    // Set before the checks below, so a request without messages loads the model, and so does one
    // that is then rejected as too long.
    loaded = contextWindow
    const messages = [...data.messages]
    if (!messages.length)
      return { done: true, done_reason: "load", message: { role: "assistant", content: "" } }
    // `truncate` comes from `body` because `chatRequest` doesn't name it, so zod leaves it out of
    // `data`.
    if (tokensIn(messages) > contextWindow && !machine.isOld && body.truncate === false)
      return { status: 400, error: "the input length exceeds the context length" }
    // Drops the second message until the rest fits, which keeps the first and the last. Of a, b, c
    // and d, it drops b, then c. It stops at two messages, even if these are still too long.
    while (tokensIn(messages) > contextWindow && messages.length > 2) messages.splice(1, 1)
    asked.push({ num_ctx: data.options?.num_ctx, messages })
    // Counted after the shortening. A line from `reply` can override it, as its fields are spread
    // later.
    const prompt_eval_count = tokensIn(messages)
    const lines = reply(messages).map(line => `${JSON.stringify({ prompt_eval_count, ...line })}\n`)
    return new Response(lines.join(""), { headers: { "content-type": "application/x-ndjson" } })
  })
  return { ...service, machine, asked }
}

/**
 * `more` comes last so that `end` can turn `done` into true.
 */
const say = (message: object, more: object = {}) => ({
  message: { role: "assistant", content: "", ...message },
  done: false,
  ...more,
})

/** Builds the lines of a streamed reply. */
export const line = {
  text: (content: string) => say({ content }),
  thought: (thinking: string) => say({ thinking }),
  call: (name: string, input: object) => say({ tool_calls: [{ function: { name, arguments: input } }] }),
  end: (done_reason = "stop") => say({}, { done: true, done_reason, eval_count: 20 }),
}
