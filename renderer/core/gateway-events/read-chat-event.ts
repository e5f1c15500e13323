import { type ChatEvent, type Fields, isFields } from "./chat-event.ts"

const fieldsOf = (value: unknown): Fields => (isFields(value) ? value : {})

/** The parts of a gateway notification that speak of a chat. Each may stand in the parameters or in their data. */
export function readNotification(notification: { method: string; params?: unknown } | null | undefined): {
  chatEvent?: ChatEvent
  /** A chat in which a run began or ended. */
  activeSession?: string
} {
  // Agents' runs arrive as runtime events.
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

/** A chat message comes wrapped or bare, and as a step of a reply or as a whole message. */
export function readChatMessage(payload: unknown): ChatEvent | undefined {
  if (typeof payload !== "object" || payload === null) return undefined
  const outer = payload as Fields
  const inner = typeof outer.message === "object" ? (outer.message as Fields | null) : outer
  if (!inner) return undefined
  if (inner.state) return inner
  return { state: "final", message: inner, runId: (outer.runId ?? inner.runId) as string | undefined }
}
