/* Converts a request from OpenAI's format to Ollama's. */

type Part = { type: string; text?: string; image_url?: { url: string } }
type Call = { id: string; function: { name: string; arguments: string } }
type Message = {
  role: string
  content?: string | Part[] | null
  reasoning_content?: string
  tool_calls?: Call[]
  tool_call_id?: string
}
type Request = { model: string; messages: Message[]; max_tokens?: number; tools?: object[] }

export function toOllama({ model, messages, max_tokens, tools }: Request, window: number) {
  const calls = new Map(messages.flatMap(({ tool_calls = [] }) => tool_calls.map(call => [call.id, call])))
  return {
    model,
    messages: messages.map(message => toMessage(message, calls)),
    tools,
    stream: true,
    options: { num_ctx: Number.isFinite(window) ? window : undefined, num_predict: max_tokens },
    // Makes Ollama reject a prompt that is too long, as others do. Older versions cut off its beginning all the same.
    truncate: false,
    shift: false,
  }
}

function toMessage(message: Message, calls: Map<string, Call>) {
  const { role, content, reasoning_content, tool_calls, tool_call_id } = message
  const parts = typeof content === "string" ? [{ type: "text", text: content }] : ((content ?? []) as Part[])
  const images = parts.flatMap(({ image_url }) => image_url?.url.replace(/^data:.*?,/, "") ?? [])
  return {
    role,
    content: parts.flatMap(({ text }) => text ?? []).join("\n"),
    thinking: reasoning_content,
    images: images.length > 0 ? images : undefined,
    tool_call_id,
    tool_name: tool_call_id && calls.get(tool_call_id)?.function.name,
    tool_calls: tool_calls?.map(({ id, function: { name, arguments: given } }) => ({
      id,
      function: { name, arguments: JSON.parse(given) },
    })),
  }
}

/** A low estimate. Images don't count: nobody knows how many tokens a model makes of one. */
export const tokensOf = ({ messages, tools }: ReturnType<typeof toOllama>) =>
  Buffer.byteLength(JSON.stringify([messages.map(one => ({ ...one, images: undefined })), tools])) / 4
