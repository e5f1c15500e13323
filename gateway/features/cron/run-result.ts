import type { RunEnd } from "../../protocol/run-events.ts"
import { lastReply, messagesOfRun } from "../../sessions/last-reply.ts"
import { clockTime } from "./clock.ts"
import type { RunResult, TaskRun } from "./run-log.ts"

export const interruptedMessage =
  "The gateway ended while this task was running. It is not repeated before its next time, since it may have done a part."
const stoppedMessage = "The task was stopped."

/** Returns the result of a run, as the log stores it. `cause` is its abort reason, if it was aborted. */
export function resultOf({ sessionKey, runId, runAtMs }: TaskRun, end: RunEnd, cause: unknown): RunResult {
  const last = messagesOfRun(sessionKey, runId).findLast(({ role }) => role === "assistant")
  const { provider, model } = last?.role === "assistant" ? last : {}
  const shared = { durationMs: clockTime() - runAtMs, provider, model }
  const summary = lastReply(sessionKey, runId) || undefined
  switch (end.outcome) {
    case "completed":
      return { status: "ok", summary, ...shared }
    // Without the summary, since the application would show it instead of the error.
    case "failed":
      return { status: "error", error: end.message, ...shared }
    // Only runs of the ACP chat end with "length".
    case "length":
    case "aborted":
      return {
        status: "error",
        error: cause === "gateway stops" ? interruptedMessage : stoppedMessage,
        ...shared,
      }
  }
}
