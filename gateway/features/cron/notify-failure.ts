import { randomUUID } from "node:crypto"
import { broadcastAgentEvents } from "../../server/agent-events.ts"

/** Tells the application that a task has failed where no run is there whose end would say so. */
export function tellFailure(sessionKey: string, message: string, runId: string = randomUUID()) {
  broadcastAgentEvents(
    { type: "ended", outcome: "failed", message, endedAt: Date.now() },
    { sessionKey, runId, origin: "task", promptIsOpen: () => false },
  )
}
