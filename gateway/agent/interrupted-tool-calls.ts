import type { ToolCallBlock } from "../protocol/messages.ts"
import { appendRecord, messagesWithoutNotices, readRecords, startedCallsIn } from "../sessions/transcript.ts"
import type { Tool } from "../tools/tool.ts"
import type { ActiveRun } from "./active-run.ts"
import { callsOf } from "./conversation.ts"

/**
 * Records that a call is about to take effect, unless its tool only reads. After a crash, a call without this record
 * has changed nothing.
 */
export function recordCallStart(run: ActiveRun, tool: Tool, callId: string) {
  if (!tool.writes && !tool.dangerous) return
  appendRecord(run.sessionKey, { type: "begun", id: callId, timestamp: new Date().toISOString() })
}

export type InterruptedCall = { call: ToolCallBlock; hasStarted: boolean }

/** Returns the calls of the last reply that have no result, because the gateway ended. */
export function interruptedCalls(sessionKey: string): InterruptedCall[] {
  const records = readRecords(sessionKey)
  const messages = messagesWithoutNotices(records)
  const last = messages.findLastIndex(message => message.role !== "toolResult")
  const reply = messages[last]
  if (reply?.role !== "assistant") return []
  const callsWithResult = new Set(
    messages.slice(last).flatMap(message => (message.role === "toolResult" ? [message.toolCallId] : [])),
  )
  const startedCalls = startedCallsIn(records)
  return callsOf(reply)
    .filter(call => !callsWithResult.has(call.id))
    .map(call => ({ call, hasStarted: startedCalls.has(call.id) }))
}
