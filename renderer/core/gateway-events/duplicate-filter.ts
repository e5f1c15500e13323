import { isPlainObject } from "../../../common/plain-object.ts"
import type { ChatEvent } from "./chat-event.ts"
import { hashEventPayload } from "./payload-hash.ts"

const windowMs = 30_000

const dedupeKeys = (event: ChatEvent): string[] =>
  [chatEventDedupeKey(event), finalMessageDedupeKey(event)].filter(key => key !== null)

/**
 * Returns a function that accepts each event once within half a minute. Some arrive twice: as a notification, and as a
 * chat message.
 */
export function createDuplicateFilter(
  now: () => number = Date.now,
  keysOf: (event: ChatEvent) => string[] = dedupeKeys,
): (event: ChatEvent) => boolean {
  const firstSeen = new Map<string, number>()
  return event => {
    const keys = keysOf(event)
    const time = now()
    for (const [key, seen] of firstSeen) {
      if (time - seen <= windowMs) break
      firstSeen.delete(key)
    }
    if (keys.some(key => firstSeen.has(key))) return false
    for (const key of keys) firstSeen.set(key, time)
    return true
  }
}

function chatEventDedupeKey(event: ChatEvent): string | null {
  const message = isPlainObject(event.message) ? event.message : null
  const [runId, sessionKey, seq, state] = [event.runId, event.sessionKey, event.seq, event.state].map(part =>
    String(part ?? ""),
  )
  if (!seq && state === "delta") {
    return `delta-nosq|${runId}|${sessionKey}|${hashEventPayload(event.message ?? event)}`
  }
  if (!seq && state === "final" && event.message != null) {
    // Without a sequence number, only the message itself distinguishes the replies of a run.
    return `${runId}|${sessionKey}||final|${message?.id ?? hashEventPayload(event.message)}`
  }
  if (runId || sessionKey || seq || state) return `${runId}|${sessionKey}|${seq}|${state}`
  const stopReason = message?.stopReason || message?.stop_reason
  if (message && (message.id != null || stopReason)) return `msg|${message.id ?? ""}|${stopReason || ""}`
  return null
}

/** A final message can be repeated with another run id or sequence number. */
function finalMessageDedupeKey({ state, message }: ChatEvent): string | null {
  return state === "final" && isPlainObject(message) && message.id != null
    ? `final-msgid|${message.id}`
    : null
}
