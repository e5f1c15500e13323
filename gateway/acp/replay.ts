import { imageTool, orderIdIn, orderIdOfSource, parseDelivery } from "../features/images/transcript-texts.ts"
import type { AssistantMessage, TextBlock } from "../protocol/messages.ts"
import type { PlanEntry, ToolCall } from "../protocol/run-events.ts"
import { continuesTruncatedText } from "../sessions/continued-text.ts"
import { messageText } from "../sessions/summary.ts"
import { isNotice, type MessageRecord, queuedPromptsIn, readRecords } from "../sessions/transcript.ts"
import { sessionFolder } from "../sessions/workspaces.ts"
import { describeCall, isShownAsCall } from "../tools/describe-call.ts"
import {
  messageChunk,
  missedImagesUpdate,
  noToolsUpdate,
  planUpdate,
  smallWindowUpdate,
  summaryUpdate,
  textChunk,
  thoughtChunks,
  toolEndedUpdate,
  toolStartedUpdate,
  type Update,
} from "./updates.ts"

/** Returns a session's history as the updates that showed it live. */
export function replay(sessionKey: string, isRunning: boolean): Update[] {
  const cwd = sessionFolder(sessionKey)
  /** Tool calls without a result so far, by id. */
  const calls = new Map<string, ToolCall>()
  /** Ids of the tool calls that ordered images, by image task. */
  const orders = new Map<string, string>()
  const updates = readRecords(sessionKey).flatMap((record, index, records) => {
    if (record.type !== "message" || !record.message) return []
    return updatesOf(record, { calls, orders, cwd, goesOn: continuesTruncatedText(records, index) })
  })
  if (isRunning) return updates
  const reason: TextBlock = { type: "text", text: "The program stopped before this was done." }
  return [...updates, ...calls.values().map(call => toolEndedUpdate(call, [reason], true))]
}

/** Returns the prompts that are queued behind another run of the chat. */
export const replayQueued = (sessionKey: string): Update[] =>
  queuedPromptsIn(readRecords(sessionKey)).flatMap(promptUpdates)

function promptUpdates({ message, prompt }: MessageRecord): Update[] {
  const blocks = prompt ?? [{ type: "text", text: messageText(message) }]
  // If the text names the attachments, the page shows them from there, and their blocks are only for the model.
  const isNamed = blocks.some(({ text }) => text?.includes("[media attached: "))
  return blocks
    .filter(({ type }) => !isNamed || type === "text")
    .map(block => messageChunk("user", message.id, block))
}

type ReplayState = {
  calls: Map<string, ToolCall>
  orders: Map<string, string>
  cwd: string
  /** Whether this text continues the truncated one before it. */
  goesOn: boolean
}

function updatesOf(record: MessageRecord, { calls, orders, cwd, goesOn }: ReplayState): Update[] {
  const { message } = record
  if (message.role === "user") return isNotice(message) ? [] : promptUpdates(record)
  if (message.role === "assistant" && message.provenance) return imageUpdates(message, orders)
  if (message.role === "toolResult") {
    const call = calls.get(message.toolCallId)
    calls.delete(message.toolCallId)
    const orderId = message.toolName === imageTool && orderIdIn(messageText(message))
    if (orderId) orders.set(orderId, message.toolCallId)
    return call ? [toolEndedUpdate(call, message.content, message.isError, message.details)] : []
  }
  const contentUpdates = message.content.flatMap(block => {
    if (block.type === "text") return [textChunk(message.id, block, goesOn)]
    if (block.type === "thinking") return thoughtChunks(message.id, block.thinking)
    if (block.name === "plan") return planOf(block.arguments)
    if (!isShownAsCall(block.name)) return []
    const call = describeCall(block, cwd)
    calls.set(call.toolCallId, call)
    return [toolStartedUpdate(call)]
  })
  return [
    ...(message.afterSummary ? [summaryUpdate(message.id)] : []),
    ...(message.missedPictures ? [missedImagesUpdate(message.id)] : []),
    ...(message.littleRoom ? [smallWindowUpdate(message.id)] : []),
    ...(message.onlyTalks ? [noToolsUpdate(message.id)] : []),
    ...contentUpdates,
  ]
}

/** Attaches a finished image to the tool call that ordered it, since it doesn't belong to the latest prompt. */
function imageUpdates(message: AssistantMessage, orders: Map<string, string>): Update[] {
  const toolCallId = orders.get(orderIdOfSource(message.provenance?.sourceSessionKey ?? ""))
  if (!toolCallId) return []
  const sourceReply = parseDelivery(messageText(message))
  const rawOutput = { sourceReplySink: "internal-ui", status: "ok", sourceReply }
  return [{ sessionUpdate: "tool_call_update", toolCallId, rawOutput }]
}

const planOf = ({ entries }: Record<string, unknown>) =>
  Array.isArray(entries)
    ? [planUpdate((entries as PlanEntry[]).map(entry => ({ ...entry, priority: "medium" })))]
    : []
