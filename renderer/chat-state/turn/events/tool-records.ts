/** Reads the state of the turn's tools from its messages. */

import {
  contentBlocks,
  contentBlocksText,
  type MessageFields,
  messageFields,
  nonEmptyText,
} from "../../message-text/message-content.ts"
import { extractToolCalls } from "../../message-text/tool-calls.ts"
import { isToolResultRole } from "../../message-text/visibility.ts"
import type { ChatMessage, StreamingToolRecord } from "../../types.ts"

type Status = StreamingToolRecord["status"]

/**
 * Returns the tools of a message. Results without a status count as running while the message streams in, then as
 * completed. Only a message that is itself a result has a status: for result blocks within a message, none is read.
 */
export function toolRecordsFromMessage(
  message: ChatMessage,
  phase: "delta" | "final",
  now = Date.now(),
): StreamingToolRecord[] {
  const defaultStatus: Status = phase === "delta" ? "running" : "completed"
  const results = contentBlocks(message.content)
    .filter(({ type }) => type === "tool_result" || type === "toolResult")
    .map(block => {
      const id = nonEmptyText(block.id)
      const name = nonEmptyText(block.name) ?? id ?? "tool"
      const summary = summaryOf(contentBlocksText(block.content ?? block.text))
      return { id: id ?? name, toolCallId: id, name, status: defaultStatus, summary, updatedAt: now }
    })
  const calls = extractToolCalls(message).map(
    ({ id, name }): StreamingToolRecord => ({
      id: id || name,
      toolCallId: id || undefined,
      name,
      status: "running",
      updatedAt: now,
    }),
  )
  const own = isToolResultRole(message.role) ? [resultRecord(message, defaultStatus, now)] : []
  return [...own, ...results, ...calls]
}

/** `aggregated` and `duration` are for other versions of the gateway: the shipped one doesn't send them. */
function resultRecord(message: ChatMessage, defaultStatus: Status, now: number): StreamingToolRecord {
  const details = messageFields(message.details)
  const { toolCallId } = message
  const name = message.toolName || nonEmptyText(message.name) || toolCallId || "tool"
  const output = nonEmptyText(details.aggregated) ?? contentBlocksText(message.content)
  return {
    id: toolCallId || name,
    toolCallId,
    name,
    status: statusOf(message.status ?? details.status) ?? (message.isError ? "error" : defaultStatus),
    durationMs: durationOf(details, message),
    summary: summaryOf(output) ?? nonEmptyText(details.error) ?? nonEmptyText(message.error),
    updatedAt: now,
  }
}

function statusOf(value: unknown): Status | undefined {
  const status = String(value ?? "").toLowerCase()
  if (["error", "failed"].includes(status)) return "error"
  return ["completed", "success", "done"].includes(status) ? "completed" : undefined
}

function durationOf(details: MessageFields, message: ChatMessage): number | undefined {
  const value = details.durationMs ?? details.duration ?? message.durationMs
  const duration = typeof value === "string" && value.trim() ? Number(value) : value
  return typeof duration === "number" && Number.isFinite(duration) ? duration : undefined
}

const maxSummaryLength = 160

function summaryOf(output: string): string | undefined {
  const lines = output.split("\n").flatMap(line => line.trim() || [])
  const summary = lines.slice(0, 2).join(" / ")
  return (
    (summary.length > maxSummaryLength ? `${summary.slice(0, maxSummaryLength - 3)}...` : summary) ||
    undefined
  )
}

const ranks: Record<Status, number> = { running: 0, completed: 1, error: 2 }

/** Merges updates into the records. A status never goes back: a late report of a tool's start doesn't undo its end. */
export function mergeToolRecords(
  records: readonly StreamingToolRecord[],
  updates: readonly StreamingToolRecord[],
): StreamingToolRecord[] {
  const merged = new Map(records.map(record => [record.toolCallId || record.id || record.name, record]))
  for (const update of updates) {
    const identity = update.toolCallId || update.id || update.name
    const known = merged.get(identity)
    merged.set(identity, known ? joined(known, update) : update)
  }
  return [...merged.values()]
}

const joined = (known: StreamingToolRecord, update: StreamingToolRecord): StreamingToolRecord => ({
  ...known,
  ...update,
  name: update.name || known.name,
  status: ranks[update.status] > ranks[known.status] ? update.status : known.status,
  durationMs: update.durationMs ?? known.durationMs,
  summary: update.summary ?? known.summary,
  updatedAt: update.updatedAt || known.updatedAt,
})
