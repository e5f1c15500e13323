/*
 * Translates one neutral description of a reply into the stream events of four model APIs.
 * `replyEvents` picks the entry of `endpoints` by the requested URL and hands the parts to its
 * converter, which keeps their order and adds the opening and closing events its format needs.
 * Some converters plant fixed signatures, which `requiredInNext` lists again as what the following
 * request has to carry.
 */
import { completion } from "./chat-completion.ts"

/** A part of a scripted reply: reasoning, text or a tool call. */
export type ReplyPart = { thought: string } | { text: string } | { call: string; input?: object }

/**
 * One kind of model API: how it streams a reply, and what the next request must contain, such as the signature of the
 * reasoning.
 */
type Endpoint = {
  api: string
  path: string
  toEvents: (said: ReplyPart[]) => object[]
  /**
   * Fragments of JSON text. Those planted by a converter, such as "signed thought", must be
   * changed in both places together.
   */
  requiredInNext: string[]
}

const isCall = (one: ReplyPart) => "call" in one

let count = 0
/** Unique across all replies. */
const newId = () => `id_${++count}`

function completions(said: ReplyPart[]): object[] {
  // Numbers the calls alone: for a text followed by a call, the call has index 0. In `messages`
  // the same call would have index 1, as blocks of all kinds are counted there.
  let calls = 0
  const pieces = said.flatMap<object>(one => {
    if ("thought" in one) return [completion.thought(one.thought)]
    if ("text" in one) return completion.text(one.text)
    const { call: name, input = {} } = one
    return [completion.call(calls++, { id: newId(), name, arguments: JSON.stringify(input) })]
  })
  return [...pieces, completion.end(calls ? "tool_calls" : "stop")]
}

function messages(said: ReplyPart[]): object[] {
  // The output count is provisional: the `message_delta` near the end reports the final 5.
  const usage = { input_tokens: 10, output_tokens: 1 }
  // Wraps the deltas of one part between its start and stop, all with the same index, by which a
  // client assigns them to the block.
  const block = (index: number, content_block: object, ...deltas: object[]) => [
    { type: "content_block_start", index, content_block },
    ...deltas.map(delta => ({ type: "content_block_delta", index, delta })),
    { type: "content_block_stop", index },
  ]
  const blocks = said.flatMap((one, index) => {
    if ("text" in one) return block(index, { type: "text", text: "" }, { type: "text_delta", text: one.text })
    if ("thought" in one) {
      const thinking = { type: "thinking_delta", thinking: one.thought }
      // The signature follows the thinking as a second delta of the same block.
      return block(index, { type: "thinking", thinking: "" }, thinking, {
        type: "signature_delta",
        signature: "signed thought",
      })
    }
    const { call: name, input = {} } = one
    // The whole input arrives as one piece of JSON text, while the block itself starts with an
    // empty `input`.
    const delta = { type: "input_json_delta", partial_json: JSON.stringify(input) }
    return block(index, { type: "tool_use", id: newId(), name, input: {} }, delta)
  })
  return [
    { type: "message_start", message: { id: "m", role: "assistant", content: [], usage } },
    ...blocks,
    {
      type: "message_delta",
      delta: { stop_reason: said.some(isCall) ? "tool_use" : "end_turn" },
      usage: { output_tokens: 5 },
    },
    { type: "message_stop" },
  ]
}

function responses(said: ReplyPart[]): object[] {
  // Announces an item, streams its deltas and closes it, all under one `output_index`. `begun` and
  // `ended` differ only for calls.
  const item = (output_index: number, begun: object, ended: object, ...deltas: object[]) => [
    { type: "response.output_item.added", output_index, item: begun },
    ...deltas.map(delta => ({ output_index, ...delta })),
    { type: "response.output_item.done", output_index, item: ended },
  ]
  const items = said.flatMap((one, index) => {
    const id = newId()
    if ("thought" in one) {
      // The text of the thought isn't sent: the summary is empty, and only the sealed content
      // stands for the reasoning.
      const thought = { type: "reasoning", id, summary: [], encrypted_content: "sealed thought" }
      return item(index, thought, thought)
    }
    if ("text" in one) {
      // The content stays empty in both the first and the last event, so the text is found only in
      // the delta.
      const message = { type: "message", id, role: "assistant", content: [] }
      return item(index, message, message, {
        type: "response.output_text.delta",
        item_id: id,
        delta: one.text,
      })
    }
    const { call: name, input = {} } = one
    const call = { type: "function_call", id, call_id: id, name, arguments: JSON.stringify(input) }
    const delta = { type: "response.function_call_arguments.delta", item_id: id, delta: call.arguments }
    // The arguments are empty at first, come complete in the single delta and are repeated in the
    // finished item.
    return item(index, { ...call, arguments: "" }, { ...call, status: "completed" }, delta)
  })
  return [
    { type: "response.created", response: { id: "r", created_at: 1, model: "large" } },
    ...items,
    { type: "response.completed", response: { usage: { input_tokens: 10, output_tokens: 5 } } },
  ]
}

function candidates(said: ReplyPart[]): object[] {
  // Each part becomes a chunk of its own. `more` adds fields beside the content, such as the
  // finish reason.
  const candidate = (part: object, more: object = {}) => ({
    candidates: [{ content: { role: "model", parts: [part] }, ...more }],
  })
  const parts = said.map(one => {
    if ("thought" in one) return candidate({ text: one.thought, thought: true })
    if ("text" in one) return candidate({ text: one.text })
    // Gemini signs only the first call of a reply.
    const seal = one === said.find(isCall) && { thoughtSignature: "signed call" }
    // `seal` is false for any later call, and spreading false adds nothing.
    return candidate({ functionCall: { name: one.call, args: one.input ?? {} }, ...seal })
  })
  const usageMetadata = { promptTokenCount: 10, candidatesTokenCount: 5, totalTokenCount: 15 }
  // The finish reason and the usage come in a last chunk with empty text. The reason is "STOP"
  // even after a call, unlike in the other formats.
  return [...parts, { ...candidate({ text: "" }, { finishReason: "STOP" }), usageMetadata }]
}

/**
 * The first entry whose path occurs in the URL wins. Before the search the path is cut at `large`,
 * so the Gemini entry is sought as `/models/` and fits any model name.
 */
export const endpoints: Endpoint[] = [
  {
    api: "openai-completions",
    path: "/chat/completions",
    toEvents: completions,
    requiredInNext: ['"reasoning_content":"A look"'],
  },
  {
    api: "anthropic-messages",
    path: "/messages",
    toEvents: messages,
    requiredInNext: ["signed thought", '"cache_control":{"type":"ephemeral"}'],
  },
  { api: "openai-responses", path: "/responses", toEvents: responses, requiredInNext: ["sealed thought"] },
  {
    api: "google-generative-ai",
    path: "/models/large:streamGenerateContent?alt=sse",
    toEvents: candidates,
    requiredInNext: ["signed call"],
  },
]

/** Returns a reply as the events that the endpoint at this URL would stream. */
export const replyEvents = (url: string, said: ReplyPart[]) =>
  endpoints.find(({ path }) => url.includes(path.replace(/large.*/, "")))!.toEvents(said)
