import { completion } from "./provider.ts"

/** How one kind of endpoint tells of a thought that has to come back, a call of `list`, and a reply. */
type Endpoint = { api: string; path: string; call: object[]; reply: object[]; comesBack: string[] }

const block = (index: number, content_block: object, ...deltas: object[]) => [
  { type: "content_block_start", index, content_block },
  ...deltas.map(delta => ({ type: "content_block_delta", index, delta })),
  { type: "content_block_stop", index },
]
const message = (stop_reason: string, ...content: object[]) => [
  {
    type: "message_start",
    message: { id: "m", role: "assistant", content: [], usage: { input_tokens: 10, output_tokens: 1 } },
  },
  ...content,
  { type: "message_delta", delta: { stop_reason }, usage: { output_tokens: 5 } },
  { type: "message_stop" },
]

const item = (output_index: number, begun: object, ended: object, ...deltas: object[]) => [
  { type: "response.output_item.added", output_index, item: begun },
  ...deltas,
  { type: "response.output_item.done", output_index, item: ended },
]
const response = (...items: object[]) => [
  { type: "response.created", response: { id: "r", created_at: 1, model: "large" } },
  ...items,
  { type: "response.completed", response: { usage: { input_tokens: 10, output_tokens: 5 } } },
]
const reasoning = { type: "reasoning", id: "rs", summary: [], encrypted_content: "sealed thought" }
const functionCall = {
  type: "function_call",
  id: "fc",
  call_id: "a",
  name: "list",
  arguments: "{}",
  status: "completed",
}
const said = { type: "message", id: "msg", role: "assistant", content: [] }

const candidate = (part: object, more: object = {}) => ({
  candidates: [{ content: { role: "model", parts: [part] }, ...more }],
})
const usageMetadata = { promptTokenCount: 10, candidatesTokenCount: 5, totalTokenCount: 15 }

export const endpoints: Endpoint[] = [
  {
    api: "openai-completions",
    path: "/v1/chat/completions",
    call: [
      completion.thought("plain thought"),
      completion.call(0, { id: "a", name: "list", arguments: "{}" }),
      completion.end("tool_calls"),
    ],
    reply: [...completion.text("All ", "is well"), completion.end()],
    comesBack: ["seen.txt", "plain thought"],
  },
  {
    api: "anthropic-messages",
    path: "/v1/messages",
    call: message(
      "tool_use",
      ...block(
        0,
        { type: "thinking", thinking: "" },
        { type: "thinking_delta", thinking: "A look" },
        { type: "signature_delta", signature: "signed thought" },
      ),
      ...block(
        1,
        { type: "tool_use", id: "a", name: "list", input: {} },
        { type: "input_json_delta", partial_json: "{}" },
      ),
    ),
    reply: message(
      "end_turn",
      ...block(
        0,
        { type: "text", text: "" },
        { type: "text_delta", text: "All " },
        { type: "text_delta", text: "is well" },
      ),
    ),
    comesBack: ["seen.txt", "signed thought", '"cache_control":{"type":"ephemeral"}'],
  },
  {
    api: "openai-responses",
    path: "/v1/responses",
    call: response(
      ...item(0, reasoning, reasoning),
      ...item(1, { ...functionCall, arguments: "" }, functionCall, {
        type: "response.function_call_arguments.delta",
        item_id: "fc",
        output_index: 1,
        delta: "{}",
      }),
    ),
    reply: response(
      ...item(
        0,
        said,
        said,
        ...["All ", "is well"].map(delta => ({
          type: "response.output_text.delta",
          item_id: "msg",
          output_index: 0,
          delta,
        })),
      ),
    ),
    comesBack: ["seen.txt", "sealed thought"],
  },
  {
    api: "google-generative-ai",
    path: "/v1/models/large:streamGenerateContent?alt=sse",
    call: [
      candidate({ functionCall: { name: "list", args: {} }, thoughtSignature: "signed call" }),
      candidate({ text: "" }, { finishReason: "STOP" }),
    ],
    reply: [
      candidate({ text: "All " }),
      { ...candidate({ text: "is well" }, { finishReason: "STOP" }), usageMetadata },
    ],
    comesBack: ["seen.txt", "signed call"],
  },
]
