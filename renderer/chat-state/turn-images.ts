/** Whether an image that was requested in a turn is still pending: the gateway generates it in the background. */

import { startedTaskId } from "./image-task-ids.ts"
import { isImageUrl } from "./message-text/media-references.ts"
import { contentBlocksText, messageFields } from "./message-text/message-content.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import { isToolResultRole } from "./message-text/visibility.ts"
import { toMillis } from "./to-millis.ts"
import { hasImageContent, isAssistant } from "./turn-outcome.ts"
import type { ChatMessage, StreamingToolRecord } from "./types.ts"

type Messages = readonly ChatMessage[]
type Tools = readonly Pick<StreamingToolRecord, "name" | "status" | "updatedAt">[]

const imageTool = "image_generate"
/** Milliseconds. The gateway gives up after three minutes. */
const maxWaitMs = 180_000 + 15_000

const resultsOf = (messages: Messages, tool: string) =>
  messages.filter(({ role, toolName }) => isToolResultRole(role) && toolName === tool)

const imageCallsOf = (message: ChatMessage) =>
  isAssistant(message) ? extractToolCalls(message).filter(({ name }) => name === imageTool) : []

const lastCallIndex = (messages: Messages) =>
  messages.findLastIndex(message => imageCallsOf(message).length > 0)

const taskStarts = (messages: Messages) =>
  resultsOf(messages, imageTool).filter(({ content }) => startedTaskId(contentBlocksText(content)))

export function isImageGenerationPending(messages: Messages, tools: Tools = [], now = Date.now()): boolean {
  const call = messages[lastCallIndex(messages)]
  const starts = taskStarts(messages)
  if (!call && starts.length === 0) {
    return tools.some(
      ({ name, status, updatedAt }) =>
        name === imageTool && status === "running" && now - updatedAt <= maxWaitMs,
    )
  }
  if (imageGenerationFailed(messages) || imageGenerationDelivered(messages)) return false
  const times = [call, ...starts].flatMap(message =>
    Number.isFinite(message?.timestamp) ? toMillis(message!.timestamp!) : [],
  )
  return times.length === 0 || now - Math.max(...times) <= maxWaitMs
}

/** Whether all calls have failed. The agent retries after a failure, so any other call can still bring an image. */
function imageGenerationFailed(messages: Messages): boolean {
  const calls = messages.flatMap(message =>
    imageCallsOf(message).map(({ id }) => message._failedCalls?.includes(id)),
  )
  return calls.length > 0 && calls.every(Boolean)
}

export function imageGenerationDelivered(messages: Messages): boolean {
  const call = lastCallIndex(messages)
  if (call >= 0 && messages.slice(call + 1).some(holdsImage)) return true
  return taskStarts(messages).length > 0 && messages.some(one => isAssistant(one) && holdsImage(one))
}

function holdsImage(message: ChatMessage): boolean {
  if (hasImageContent(message)) return true
  if (!isToolResultRole(message.role) || message.toolName !== "message") return false
  const details = messageFields(message.details)
  return [details, messageFields(details.sourceReply)]
    .flatMap(({ mediaUrl, mediaUrls }) => [mediaUrl, mediaUrls].flat())
    .some(url => typeof url === "string" && isImageUrl(url.trim()))
}
