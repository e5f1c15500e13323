import { randomUUID } from "node:crypto"
import { broadcastAgentEvents } from "../../server/agent-events.ts"

/** Notifies the application that a task has failed, in cases without a run whose end would say so. */
export function notifyFailure(sessionKey: string, message: string, runId: string = randomUUID()) {
  broadcastAgentEvents(
    { type: "ended", outcome: "failed", message, endedAt: Date.now() },
    { sessionKey, runId, origin: "task", promptIsOpen: () => false },
  )
}
