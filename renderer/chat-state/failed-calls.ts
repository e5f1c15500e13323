import { readTaskNotice, startedTaskId } from "./image-task-ids.ts"
import { contentBlocksText, messageFields, nonBlankText } from "./message-text/message-content.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import { isToolResultRole } from "./message-text/visibility.ts"
import type { ChatMessage } from "./types.ts"

/** Stores the ids of failed tool calls in the messages that contain the calls, since the page hides tool results. */
export function attachFailures(
  messages: ChatMessage[],
  toolResults: readonly ChatMessage[] = messages,
): ChatMessage[] {
  const failed = new Set([...toolResults.filter(hasFailed).map(idOfCall), ...callsWithoutImage(toolResults)])
  if (failed.size === 0) return messages
  return messages.map(message => {
    const ids = extractToolCalls(message)
      .map(({ id }) => id)
      .filter(id => id && failed.has(id))
    return ids.length ? { ...message, _failedCalls: [...(message._failedCalls ?? []), ...ids] } : message
  })
}

const idOfCall = ({ toolCallId }: ChatMessage) => toolCallId

function hasFailed(result: ChatMessage): boolean {
  if (!isToolResultRole(result.role)) return false
  const details = messageFields(result.details)
  const status = String(result.status ?? details.status ?? "")
    .trim()
    .toLowerCase()
  return (
    ["error", "failed", "failure"].includes(status) ||
    result.isError === true ||
    details.isError === true ||
    [
      result.errorMessage,
      result.error_message,
      details.error,
      details.errorMessage,
      details.error_message,
    ].some(nonBlankText)
  )
}

/**
 * Returns the ids of calls whose image task has failed. An image is generated after its call has returned, so only a
 * later notice reports the outcome.
 */
function callsWithoutImage(messages: readonly ChatMessage[]) {
  const failed = messages
    .filter(({ role }) => role === "user")
    .map(readTaskNotice)
    .filter(notice => notice?.hasFailed)
  if (failed.length === 0) return []
  const hasNoImage = ({ role, content }: ChatMessage) => {
    const taskId = isToolResultRole(role) && startedTaskId(contentBlocksText(content))
    return failed.some(notice => notice!.taskId === taskId)
  }
  return messages.filter(hasNoImage).map(idOfCall)
}
