import { startedTaskId } from "./image-task-ids.ts"
import { contentBlocksText, messageFields } from "./message-text/content.ts"
import { isImageAddress } from "./message-text/media-references.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import { isToolResultRole } from "./message-text/visibility.ts"
import { toMillis } from "./to-millis.ts"
import { hasImageContent, isAssistant } from "./turn-outcome.ts"
import type { ChatMessage, StreamingToolRecord } from "./types.ts"

/** Whether a picture that was asked for in a turn is still to come: the gateway makes it in the background. */

type Messages = readonly ChatMessage[]
type Tools = readonly Pick<StreamingToolRecord, "name" | "status" | "updatedAt">[]

const imageTool = "image_generate"
/** The gateway gives up after three minutes. */
const longestWaitMs = 180_000 + 15_000

const resultsOf = (messages: Messages, tool: string) =>
  messages.filter(({ role, toolName }) => isToolResultRole(role) && toolName === tool)

const lastCallIndex = (messages: Messages) =>
  messages.findLastIndex(
    message => isAssistant(message) && extractToolCalls(message).some(({ name }) => name === imageTool),
  )

const taskStarts = (messages: Messages) =>
  resultsOf(messages, imageTool).filter(({ content }) => startedTaskId(contentBlocksText(content)))

export function isImageGenerationPending(messages: Messages, tools: Tools = [], now = Date.now()): boolean {
  const call = messages[lastCallIndex(messages)]
  const starts = taskStarts(messages)
  if (!call && starts.length === 0) {
    return tools.some(
      ({ name, status, updatedAt }) =>
        name === imageTool && status === "running" && now - updatedAt <= longestWaitMs,
    )
  }
  if (imageGenerationFailed(messages, tools) || imageGenerationDelivered(messages)) return false
  const times = [call, ...starts].flatMap(message =>
    Number.isFinite(message?.timestamp) ? toMillis(message!.timestamp!) : [],
  )
  return times.length === 0 || now - Math.max(...times) <= longestWaitMs
}

export const imageGenerationFailed = (messages: Messages, tools: Tools = []): boolean =>
  resultsOf(messages, imageTool).some(hasFailed) ||
  tools.some(({ name, status }) => name === imageTool && status === "error")

const isFilled = (value: unknown) => typeof value === "string" && value.trim() !== ""

function hasFailed(message: ChatMessage): boolean {
  const details = messageFields(message.details)
  const status = String(message.status ?? details.status ?? "")
    .trim()
    .toLowerCase()
  return (
    ["error", "failed", "failure"].includes(status) ||
    message.isError === true ||
    details.isError === true ||
    [
      message.errorMessage,
      message.error_message,
      details.error,
      details.errorMessage,
      details.error_message,
    ].some(isFilled)
  )
}

export function imageGenerationDelivered(messages: Messages): boolean {
  const call = lastCallIndex(messages)
  if (call >= 0 && messages.slice(call + 1).some(holdsPicture)) return true
  return taskStarts(messages).length > 0 && messages.some(one => isAssistant(one) && holdsPicture(one))
}

function holdsPicture(message: ChatMessage): boolean {
  if (hasImageContent(message)) return true
  if (!isToolResultRole(message.role) || message.toolName !== "message") return false
  const details = messageFields(message.details)
  return [details, messageFields(details.sourceReply)]
    .flatMap(({ mediaUrl, mediaUrls }) => [mediaUrl, mediaUrls].flat())
    .some(address => typeof address === "string" && isImageAddress(address.trim()))
}
