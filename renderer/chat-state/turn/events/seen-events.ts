import { type ChatEvent, isFields } from "../../../core/gateway-events/chat-event.ts"
import { createDuplicateFilter } from "../../../core/gateway-events/duplicate-filter.ts"

/** An event can come back on another way after the router has let it pass. */
export const isNewChatEvent = createDuplicateFilter(Date.now, keysOf)

function keysOf({ runId, sessionKey, seq, state, message }: ChatEvent): string[] {
  const { id, role, toolCallId, tool_call_id, stopReason, stop_reason } = isFields(message) ? message : {}
  const reason = stopReason ?? stop_reason
  const parts = [runId, sessionKey, seq, state].map(part => String(part ?? ""))
  const isFinal = state === "final"
  const signature = isFinal
    ? [role, id, toolCallId ?? tool_call_id, reason].map(part => String(part ?? ""))
    : []
  const keys: string[] = []
  // A piece without a number can say the same twice.
  if (state !== "delta" || seq !== undefined) {
    if (parts.some(Boolean)) keys.push([...parts, ...signature].join("|"))
    else if (id || reason) keys.push(`msg|${id ?? ""}|${reason ?? ""}|`)
  }
  if (isFinal && id) keys.push(`final-msgid|${sessionKey ?? ""}|${runId ?? ""}|${id}`)
  return keys
}
