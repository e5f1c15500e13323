import type { ToolCallBlock } from "../protocol/messages.ts"
import { appendRecord, begunIn, readRecords, turnsIn } from "../sessions/transcript.ts"
import type { Tool } from "../tools/tool.ts"
import type { ActiveRun } from "./active-run.ts"
import { callsOf } from "./conversation.ts"

/** Noted right before it happens: a call without this note has changed nothing, whatever ended the program. */
export function noteBegin(run: ActiveRun, tool: Tool, callId: string) {
  if (!tool.writes && !tool.dangerous) return
  appendRecord(run.sessionKey, { type: "begun", id: callId, timestamp: new Date().toISOString() })
}

export type OpenCall = { call: ToolCallBlock; hasBegun: boolean }

/** The calls of a chat's last reply that have no result, since the program ended before. */
export function openCalls(sessionKey: string): OpenCall[] {
  const records = readRecords(sessionKey)
  const messages = turnsIn(records)
  const last = messages.findLastIndex(message => message.role !== "toolResult")
  const reply = messages[last]
  if (reply?.role !== "assistant") return []
  const answered = new Set(
    messages.slice(last).flatMap(message => (message.role === "toolResult" ? [message.toolCallId] : [])),
  )
  const begun = begunIn(records)
  return callsOf(reply)
    .filter(call => !answered.has(call.id))
    .map(call => ({ call, hasBegun: begun.has(call.id) }))
}
