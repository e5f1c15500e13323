import { vi } from "vitest"
import type { AcpRunRecoveryEnvelope, AcpSessionUpdateEnvelope } from "../../../../common/acp-events.ts"
import { installTestHost } from "../../../dev/test-host.ts"
import { isWithdrawn } from "../../timeline/group-turns.ts"
import type { AcpMessagePart, AcpTimelineItem } from "../../timeline/types.ts"

/**
 * Starts a page with a new session store, and a host that the test controls. With the `storage` of an earlier page,
 * this is a reload.
 */
export async function startTestPage(storage = new Map<string, unknown>()) {
  vi.resetModules()
  vi.doMock("../../../core/persistent-storage.ts", () => ({
    readPersistent: async (key: string) => storage.get(key),
    writePersistent: async (key: string, value: unknown) => void storage.set(key, structuredClone(value)),
  }))
  const host = installTestHost()
  host.always("diagnostics", "recordAcpTrace", () => ({ success: true }))
  host.always("sessions", "history", () => ({ success: true, messages: [] }))
  host.always("sessions", "turnTimings", () => ({ success: true, timings: [] }))
  const { useAcpSessionStore } = await import("../use-acp-session-store.ts")
  const { subscribeAcpHostEvents } = await import("../events.ts")
  subscribeAcpHostEvents()
  const session = useAcpSessionStore.getState

  return {
    host,
    storage,
    session,

    /** Opens a session as the page does. The host responds with this generation and history. */
    async open(sessionKey: string, generation: number, updates: AcpSessionUpdateEnvelope[] = []) {
      const isLoaded = session().loadSession(placeOf(sessionKey))
      const call = await host.call("chat", "loadAcpSession")
      await call.respond({ success: true, generation, sessionUpdates: updates })
      return isLoaded
    },

    /** Opens a session whose reply is still running. */
    async comeBack(sessionKey: string, generation: number) {
      const isLoaded = session().loadSession(placeOf(sessionKey))
      const call = await host.call("chat", "loadAcpSession")
      await call.respond({ success: true, generation, resumedActivePrompt: true })
      return isLoaded
    },

    async send(sessionKey: string, message: string) {
      const isAccepted = session().sendPrompt({ sessionKey, cwd: "/w", message, messageId: message })
      return { isAccepted, call: await host.call("chat", "sendAcpPrompt") }
    },

    /** Returns the transcript as text, with one line for each item. */
    shown: () => {
      const { timeline, promptDeliveries } = session()
      return timeline.itemOrder.flatMap(id => {
        const item = timeline.itemsById.get(id)!
        if (isWithdrawn(item)) return []
        const delivery = item.kind === "message-segment" && promptDeliveries[item.messageId]?.status
        return `${itemText(item)}${delivery ? ` (${delivery})` : ""}`
      })
    },
  }
}

export type TestPage = Awaited<ReturnType<typeof startTestPage>>

export const placeOf = (sessionKey: string) => ({ sessionKey, workspaceRoot: "/w", cwd: "/w" })

function itemText(item: AcpTimelineItem): string {
  if (item.kind === "permission") return `${item.title}? ${item.status}`
  if (item.kind !== "message-segment") return item.id
  return `${item.role === "user" ? "> " : ""}${item.parts.map(partText).join("|")}`
}

function partText(part: AcpMessagePart): string {
  if (part.kind === "markdown") return part.text
  return part.kind === "attachment" ? `<${part.reference.name} ${part.access.status}>` : part.kind
}

export function replyUpdate(
  sessionKey: string,
  generation: number,
  text: string,
  messageId = "reply",
): AcpSessionUpdateEnvelope {
  const update = { sessionUpdate: "agent_message_chunk", messageId, content: { type: "text", text } } as const
  return { sessionKey, generation, notification: { sessionId: sessionKey, update } }
}

/** The agent's copy of a prompt. */
export function promptUpdate(sessionKey: string, generation: number, text: string): AcpSessionUpdateEnvelope {
  const content = { type: "text", text } as const
  const update = { sessionUpdate: "user_message_chunk", messageId: text, content } as const
  return { sessionKey, generation, notification: { sessionId: sessionKey, update } }
}

export function permissionRequest(sessionKey: string, generation: number, requestId: string) {
  const options = [{ optionId: "yes", name: "Yes", kind: "allow_once" as const }]
  const request = { sessionId: sessionKey, toolCall: { toolCallId: "t", title: requestId }, options }
  return { sessionKey, generation, requestId, request }
}

export function runReport(
  sessionKey: string,
  generation: number,
  messageId: string,
  state: AcpRunRecoveryEnvelope["state"],
  reason?: string,
): AcpRunRecoveryEnvelope {
  const run = { originRunId: messageId, runId: messageId, attempt: 0 }
  return { sessionKey, generation, messageId, ...run, state, ...(reason && { reason }) }
}
