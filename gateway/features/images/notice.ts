import type { AssistantMessage, Provenance, UserMessage } from "../../protocol/messages.ts"
import { broadcast } from "../../server/connection.ts"
import { appendMessage, readMessages } from "../../sessions/transcript.ts"

/** What came of a picture: its path, or why there is none. */
export type Outcome = { path: string } | { reason: string }

const tool = "image_generate"

/** Tells a chat what came of a picture, in its transcript and on the page. Throws when that can't be written. */
export function tellOutcome(taskId: string, sessionKey: string, outcome: Outcome) {
  const source = `${tool}:${taskId}`
  const provenance: Provenance = { kind: "inter_session", sourceSessionKey: source, sourceTool: tool }
  const common = { timestamp: Date.now(), provenance }
  const status = "path" in outcome ? "ok" : "failed"
  const notice: UserMessage = {
    ...common,
    role: "user",
    id: `${source}:notice`,
    content: [
      {
        type: "text",
        text: `[Inter-session message] sourceSession=${source} sourceTool=${tool}\nstatus: ${status}`,
      },
    ],
  }
  const text =
    "path" in outcome
      ? `Generated image is ready.\nMEDIA:${outcome.path}`
      : `The picture could not be made: ${outcome.reason}`
  const message: AssistantMessage = {
    ...common,
    role: "assistant",
    id: source,
    content: [{ type: "text", text }],
    stopReason: "stop",
  }
  // The last process can have ended between the two.
  const written = new Set(readMessages(sessionKey).map(({ id }) => id))
  for (const one of [notice, message]) if (!written.has(one.id)) appendMessage(sessionKey, one)
  broadcast("chat", { runId: source, sessionKey, seq: 1, ts: Date.now(), state: "final", message })
}
