import type { AssistantMessage, Provenance, UserMessage } from "../../protocol/messages.ts"
import { broadcast } from "../../server/connection.ts"
import { appendMessage, readMessages } from "../../sessions/transcript.ts"
import { deliveryText, imageTool, sourceOf } from "./transcript-texts.ts"

/** The path of an image, or the reason why there is none. */
export type Outcome = { path: string } | { reason: string }

/** Reports the outcome in the chat's transcript and on the page. Throws if it can't be written. */
export function reportOutcome(orderId: string, sessionKey: string, outcome: Outcome) {
  const source = sourceOf(orderId)
  const provenance: Provenance = { kind: "inter_session", sourceSessionKey: source, sourceTool: imageTool }
  const common = { timestamp: Date.now(), provenance }
  const status = "path" in outcome ? "ok" : "failed"
  const notice: UserMessage = {
    ...common,
    role: "user",
    id: `${source}:notice`,
    content: [
      {
        type: "text",
        text: `[Inter-session message] sourceSession=${source} sourceTool=${imageTool}\nstatus: ${status}`,
      },
    ],
  }
  const text =
    "path" in outcome ? deliveryText(outcome.path) : `The picture could not be made: ${outcome.reason}`
  const message: AssistantMessage = {
    ...common,
    role: "assistant",
    id: source,
    content: [{ type: "text", text }],
    stopReason: "stop",
  }
  // The last process may have ended between the two writes.
  const written = new Set(readMessages(sessionKey).map(({ id }) => id))
  for (const one of [notice, message]) if (!written.has(one.id)) appendMessage(sessionKey, one)
  broadcast("chat", { runId: source, sessionKey, seq: 1, ts: Date.now(), state: "final", message })
}
