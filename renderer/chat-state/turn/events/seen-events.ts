import { isPlainObject } from "../../../../common/plain-object.ts"
import type { ChatEvent } from "../../../core/gateway-events/chat-event.ts"
import { createDuplicateFilter } from "../../../core/gateway-events/duplicate-filter.ts"

/** Whether an event isn't a duplicate. The gateway's event router filters them, too, but by other keys. */
export const isNewChatEvent = createDuplicateFilter(Date.now, keysOf)

function keysOf({ runId, sessionKey, seq, state, message }: ChatEvent): string[] {
  const { id, role, toolCallId, tool_call_id, stopReason, stop_reason } = isPlainObject(message)
    ? message
    : {}
  const reason = stopReason ?? stop_reason
  const parts = [runId, sessionKey, seq, state].map(part => String(part ?? ""))
  const isFinal = state === "final"
  const signature = isFinal
    ? [role, id, toolCallId ?? tool_call_id, reason].map(part => String(part ?? ""))
    : []
  const keys: string[] = []
  // Without a sequence number, two pieces of a reply can be equal, and both count.
  if (state !== "delta" || seq !== undefined) {
    if (parts.some(Boolean)) keys.push([...parts, ...signature].join("|"))
    else if (id || reason) keys.push(`msg|${id ?? ""}|${reason ?? ""}|`)
  }
  if (isFinal && id) keys.push(`final-msgid|${sessionKey ?? ""}|${runId ?? ""}|${id}`)
  return keys
}
