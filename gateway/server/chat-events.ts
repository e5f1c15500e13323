import type { AssistantMessage } from "../protocol/messages.ts"
import type { RunEvent, RunInfo } from "../protocol/run-events.ts"
import { broadcast } from "./connection.ts"

/** How far a run has got. `message` is the reply so far, unless it is complete. */
type Progress = { seq: number; message?: AssistantMessage }

const progressByRun = new Map<string, Progress>()

/**
 * Returns the milliseconds between two events. Each contains the whole text so far, so long texts are sent less often:
 * the traffic would otherwise grow with the square of their length.
 */
export const pauseForChat = (text: string) => Math.max(80, text.length / 200)

/** Broadcasts the messages of all runs, except those of ACP prompts, which are sent to their own connection. */
export function broadcastChatEvents(event: RunEvent, run: RunInfo) {
  if (run.origin === "acp") return
  const progress = progressByRun.get(run.runId) ?? { seq: 0 }
  progressByRun.set(run.runId, progress)
  const fields = fieldsFor(event, progress)
  if (fields) {
    const { runId, sessionKey } = run
    broadcast("chat", { runId, sessionKey, seq: ++progress.seq, ts: Date.now(), ...fields })
  }
  if (event.type === "ended") progressByRun.delete(run.runId)
}

function fieldsFor(event: RunEvent, progress: Progress): object | undefined {
  switch (event.type) {
    case "started":
      return { state: "started", startedAt: event.startedAt }
    case "summed up":
      progress.message = { ...newMessage(event.messageId), afterSummary: true }
      return undefined
    case "pictures missed":
      progress.message = { ...currentMessage(progress, event.messageId), missedPictures: true }
      return undefined
    case "little room":
      progress.message = { ...currentMessage(progress, event.messageId), littleRoom: true }
      return undefined
    case "only talks":
      progress.message = { ...currentMessage(progress, event.messageId), onlyTalks: true }
      return undefined
    case "text":
    case "thought":
      progress.message = withDelta(progress, event)
      return { state: "delta", message: progress.message }
    case "message":
      if (event.message.role === "user") return undefined
      // A truncated reply is continued. A failed or stopped one is reported by the end of the run.
      if ("stopReason" in event.message && /error|aborted|length/.test(event.message.stopReason ?? "")) {
        progress.message = event.message
        return undefined
      }
      progress.message = undefined
      return { state: "final", message: event.message }
    case "ended":
      if (event.outcome === "aborted") return { state: "aborted" }
      if (event.outcome === "failed") return failed(event.message, event.endedAt, progress.message)
      return undefined
    default:
      return undefined
  }
}

const newMessage = (id: string): AssistantMessage => ({
  role: "assistant",
  id,
  timestamp: Date.now(),
  content: [],
})

const currentMessage = ({ message }: Progress, id: string) => (message?.id === id ? message : newMessage(id))

/** Returns the whole message so far, with the new piece. */
function withDelta(
  progress: Progress,
  event: Extract<RunEvent, { type: "text" | "thought" }>,
): AssistantMessage {
  const { messageId, text } = event
  const old = currentMessage(progress, messageId)
  const type = event.type === "text" ? "text" : "thinking"
  const block =
    event.type === "text" ? { type: "text" as const, text } : { type: "thinking" as const, thinking: text }
  const content = old.content.filter(existing => existing.type !== type)
  return { ...old, content: type === "thinking" ? [block, ...content] : [...content, block] }
}

const failed = (errorMessage: string, timestamp: number, message?: AssistantMessage) => ({
  state: "error",
  errorMessage,
  message: { role: "assistant", timestamp, content: [], ...message, stopReason: "error", errorMessage },
})
