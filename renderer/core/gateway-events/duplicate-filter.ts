import { type ChatEvent, isFields } from "./chat-event.ts"
import { hashEventPayload } from "./payload-hash.ts"

const windowMs = 30_000

const dedupeKeys = (event: ChatEvent): string[] =>
  [chatEventDedupeKey(event), finalMessageDedupeKey(event)].filter(key => key !== null)

/** The gateway tells some steps of a reply twice, on two ways. Only the first telling passes. */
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
  const message = isFields(event.message) ? event.message : null
  const [runId, sessionKey, seq, state] = [event.runId, event.sessionKey, event.seq, event.state].map(part =>
    String(part ?? ""),
  )
  if (!seq && state === "delta") {
    return `delta-nosq|${runId}|${sessionKey}|${hashEventPayload(event.message ?? event)}`
  }
  if (!seq && state === "final" && event.message != null) {
    // Without a number only the message itself tells one reply of a run from the next.
    return `${runId}|${sessionKey}||final|${message?.id ?? hashEventPayload(event.message)}`
  }
  if (runId || sessionKey || seq || state) return `${runId}|${sessionKey}|${seq}|${state}`
  const stopReason = message?.stopReason || message?.stop_reason
  if (message && (message.id != null || stopReason)) return `msg|${message.id ?? ""}|${stopReason || ""}`
  return null
}

/** A final message can come back under another run or number. */
function finalMessageDedupeKey({ state, message }: ChatEvent): string | null {
  return state === "final" && isFields(message) && message.id != null ? `final-msgid|${message.id}` : null
}
