import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import type { ChatEvent } from "./chat-event.ts"

/**
 * Reads what a gateway notification says about a chat. Each field can be in `params` or in `params.data`.
 *
 * Serves other gateways than the shipped one, whose chat events and runs arrive in events of their own. Of its
 * notifications, only "chat.admission" has a `state`, and so becomes a chat event.
 */
export function readNotification(notification: { method: string; params?: unknown } | null | undefined): {
  chatEvent?: ChatEvent
  /** Set if a run of this session has started or ended. */
  activeSession?: string
} {
  // The page gets the events of agents' runs as runtime events.
  if (!notification || notification.method === "agent") return {}
  const params = fieldsOf(notification.params)
  const data = fieldsOf(params.data)
  const field = (name: string) => params[name] ?? data[name]

  const event: ChatEvent = { ...data }
  for (const name of ["runId", "sessionKey", "stream", "seq", "state", "message"]) event[name] = field(name)
  const phase = data.phase ?? params.phase
  const runChanged = phase === "run.started" || phase === "run.ended"
  const sessionKey = field("sessionKey")
  return {
    chatEvent: event.state || event.message ? event : undefined,
    activeSession: runChanged && typeof sessionKey === "string" ? sessionKey : undefined,
  }
}

/** Converts a payload to a chat event. The payload, or the object in its `message`, is an event or a bare message. */
export function readChatMessage(payload: unknown): ChatEvent | undefined {
  if (typeof payload !== "object" || payload === null) return undefined
  const outer = payload as JsonObject
  const inner = typeof outer.message === "object" ? (outer.message as JsonObject | null) : outer
  if (!inner) return undefined
  if (inner.state) return inner
  return { state: "final", message: inner, runId: (outer.runId ?? inner.runId) as string | undefined }
}
