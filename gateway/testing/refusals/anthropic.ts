import { imageSize } from "image-size"
import type { Sent } from "../socket.ts"
import { isToolName, type Refusals, typeOf } from "./common.ts"

/** For Anthropic's API. Other services offer it too, with rules of their own. */
export const refusedByAnthropic: Refusals = function* ({ messages }, url) {
  const images: string[] = []
  for (const [index, { role, content }] of messages.entries()) {
    if (typeof content === "string") continue
    if (!content.length) yield `messages.${index}: all messages must have non-empty content`
    const resultIds = idsIn(messages[index + 1], "tool_use_id")
    const callIds = idsIn(messages[index - 1], "id")
    for (const part of content) {
      if (part.type === "text" && !part.text.trim())
        yield "messages: text content blocks must contain non-whitespace text"
      if (part.type === "tool_use" && !isToolName(part.name))
        yield `messages.${index}.content.0.tool_use.name: String should match pattern '^[a-zA-Z0-9_-]{1,128}$'`
      if (part.type === "tool_use" && !resultIds.includes(part.id))
        yield `messages.${index}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${part.id}`
      if (part.type === "tool_result" && !callIds.includes(part.tool_use_id))
        yield `messages.${index}: unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${part.tool_use_id}`
      if (part.type !== "image") continue
      const { media_type, data } = part.source
      images.push(data)
      if (media_type !== typeOf(data))
        yield `The image was specified using the ${media_type} media type, but the image appears to be ${typeOf(data)}`
    }
    if (url.startsWith("/deepseek") && role === "assistant" && !content.some(isThought))
      yield "The `content[].thinking` in the thinking mode must be passed back to the API."
    if (role === "assistant" && isThought(content.at(-1)))
      yield `messages.${index}: The final block in an assistant message cannot be \`thinking\`.`
  }
  if (messages.at(-1).role === "assistant") yield "This model does not support assistant message prefill."
  if (images.length > 20 && images.some(isWide))
    yield "At least one of the image dimensions exceed max allowed size for many-image requests: 2000 pixels"
}

const isThought = (part: Sent) => part?.type === "thinking"

const idsIn = (message: Sent, field: string): string[] =>
  Array.isArray(message?.content) ? message.content.map((part: Sent) => part[field]) : []

function isWide(base64: string): boolean {
  const { width, height } = imageSize(Buffer.from(base64, "base64"))
  return Math.max(width, height) > 2000
}
