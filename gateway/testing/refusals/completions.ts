import type { Sent } from "../socket.ts"
import { isImage, isToolName, type Refusals } from "./common.ts"

/** Parts of a tool's schema that some services reject. llama.cpp converts all schemas into a grammar. */
const refusedSchemas: [RegExp, string][] = [
  [/"pattern":"(?!\^)/, "JSON schema conversion failed:\nPattern must start with '^' and end with '$'"],
  [/"maxLength":\d{4}/, "Failed to initialize samplers: failed to parse grammar"],
  [/"exclusiveMinimum"/, 'Invalid JSON payload received. Unknown name "exclusiveMinimum"'],
]

/** For OpenAI's chat completions, the API that most services offer. */
export const refusedCompletions: Refusals = function* ({ messages, ...options }, url) {
  const service = url.split("/")[1]!
  for (const [index, message] of messages.entries()) {
    const { role, content, tool_calls: calls = [], tool_call_id: callId } = message
    const before = messages[index - 1]?.role
    if (role === "tool" && !callsAbove(messages, index).includes(callId))
      yield "Messages with role 'tool' must be a response to a preceding message with 'tool_calls'."
    if (role === "tool" && !content.trim())
      yield `Invalid request: the message at position ${index} with role 'tool' must not be empty`
    if (role === "user") yield* refusedWords(content, service, index)
    if (role === "user" && before === "tool" && service === "mistral")
      yield "Unexpected role 'user' after role 'tool'"
    yield* refusedByTemplate(message, calls.length, before, service)
    if (role !== "assistant") continue
    const resultIds = messages.slice(index + 1, index + 1 + calls.length).map((one: Sent) => one.tool_call_id)
    if (calls.some(({ id }: Sent) => !resultIds.includes(id)))
      yield "An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'."
    if (!calls.length && !content) yield `Invalid value for 'messages[${index}].content': expected a string.`
    for (const call of calls) {
      if (!isToolName(call.function.name))
        yield `Invalid 'messages[${index}].tool_calls[0].function.name': string does not match pattern.`
      if (service === "mistral" && !/^[a-zA-Z0-9]{9}$/.test(call.id))
        yield `Tool call id was ${call.id} but must be a-z, A-Z, 0-9, with a length of 9.`
    }
    yield* refusedThoughts(message, service, index)
  }
  const tools = JSON.stringify(options.tools ?? [])
  for (const [part, message] of refusedSchemas) if (part.test(tools)) yield message
  if (service === "openai" && options.max_tokens)
    yield "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead."
}

/** Local servers such as llama.cpp's convert a conversation with the model's own template, which can reject it. */
function* refusedByTemplate({ role, content }: Sent, callCount: number, before: string, service: string) {
  if (service === "ministral" && content === null)
    yield 'Error rendering prompt with jinja template: "Cannot apply filter "length" to type: NullValue"'
  if (service === "ministral" && role === "user" && before === "tool")
    yield "After the optional system message, conversation roles must alternate user/assistant/user/assistant/..."
  if (service === "llama" && callCount > 1) yield "This model only supports single tool-calls at once!"
  if (service === "gemma" && (role === "tool" || role === before))
    yield "Conversation roles must alternate user/assistant/user/assistant/..."
}

/** Returns the ids of the calls that the tool result at `index` can belong to. */
function callsAbove(messages: Sent[], index: number): string[] {
  const reply = messages.slice(0, index).findLast(({ role }) => role !== "tool")
  return (reply?.tool_calls ?? []).map(({ id }: Sent) => id)
}

function* refusedWords(content: Sent, service: string, index: number) {
  for (const part of typeof content === "string" ? [{ type: "text", text: content }] : content) {
    if (part.type === "text" && !part.text.trim())
      yield `Invalid request: the message at position ${index} with role 'user' must not be empty`
    if (part.type !== "image_url") continue
    if (service === "deepseek")
      yield `Failed to deserialize the JSON body into the target type: messages[${index}]: unknown variant \`image_url\`, expected \`text\``
    if (service === "groq") yield `'messages.${index}' : for 'role:user' the content must be a string`
    if (!isImage(part.image_url.url)) yield "You uploaded an unsupported image."
  }
}

function* refusedThoughts(message: Sent, service: string, index: number) {
  const { reasoning_content: thoughts, tool_calls: calls } = message
  if (service === "deepseek" && !thoughts)
    yield "The `reasoning_content` in the thinking mode must be passed back to the API."
  if (service === "moonshot" && calls && !thoughts)
    yield `thinking is enabled but reasoning_content is missing in assistant tool call message at index ${index}`
  if (service === "groq" && thoughts)
    yield `'messages.${index}' : for 'role:assistant' the following must be satisfied[('messages.${index}' : property 'reasoning_content' is unsupported)]`
  if (service === "mistral" && thoughts)
    yield `{"type":"extra_forbidden","loc":["body","messages",${index},"assistant","reasoning_content"],"msg":"Extra inputs are not permitted"}`
  if (service === "openrouter" && calls && message.reasoning_details?.[0]?.id !== calls[0].id)
    yield "Gemini models require OpenRouter reasoning details to be preserved in each request."
}
