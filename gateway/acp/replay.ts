import type { Message, TextBlock } from "../protocol/messages.ts"
import type { PlanEntry, ToolCall } from "../protocol/run-events.ts"
import { withoutFolderLine } from "../sessions/summary.ts"
import { readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { sessionFolder } from "../sessions/workspaces.ts"
import { describeCall, isShownAsCall } from "../tools/describe.ts"
import { messageChunk, planShown, thoughtChunks, toolEnded, toolStarted, type Update } from "./updates.ts"

/** The whole history of a session, as it was told while it happened. */
export function replay(sessionKey: string, isRunning: boolean): Update[] {
  const cwd = sessionFolder(sessionKey)
  /** The calls that have no result yet. */
  const calls = new Map<string, ToolCall>()
  const updates = readRecords(sessionKey).flatMap(record =>
    record.type === "message" && record.message ? updatesOf(record, record.message, calls, cwd) : [],
  )
  if (isRunning) return updates
  const reason: TextBlock = { type: "text", text: "The program stopped while this ran." }
  return [...updates, ...calls.values().map(call => toolEnded(call, [reason], true))]
}

function updatesOf(
  { prompt }: Extract<TranscriptRecord, { type: "message" }>,
  message: Message,
  calls: Map<string, ToolCall>,
  cwd: string,
): Update[] {
  if (message.role === "user") {
    const blocks = prompt ?? message.content.map(block => ({ ...block, text: withoutFolderLine(block.text) }))
    return blocks.map(block => messageChunk("user", message.id, block))
  }
  if (message.role === "toolResult") {
    const call = calls.get(message.toolCallId)
    calls.delete(message.toolCallId)
    return call ? [toolEnded(call, message.content, message.isError)] : []
  }
  return message.content.flatMap(block => {
    if (block.type === "text") return [messageChunk("agent", message.id, block)]
    if (block.type === "thinking") return thoughtChunks(message.id, block.thinking)
    if (block.name === "plan") return planOf(block.arguments)
    if (!isShownAsCall(block.name)) return []
    const call = describeCall(block, cwd)
    calls.set(call.toolCallId, call)
    return [toolStarted(call)]
  })
}

const planOf = ({ entries }: Record<string, unknown>) =>
  Array.isArray(entries)
    ? [planShown((entries as PlanEntry[]).map(entry => ({ ...entry, priority: "medium" })))]
    : []
