import type { RunEnd } from "../../protocol/run-events.ts"
import { lastReply, messagesOfRun } from "../../sessions/last-reply.ts"
import { clockTime } from "./clock.ts"
import type { RunResult, TaskRun } from "./run-log.ts"

export const wasInterrupted =
  "The gateway ended while this task was running. It is not repeated before its next time, since it may have done a part."
const wasStopped = "The task was stopped."

/** Returns what the log says about a run. `cause` is its abort reason, if it was aborted. */
export function resultOf(
  { sessionKey, sessionId, runAtMs }: TaskRun,
  end: RunEnd,
  cause: unknown,
): RunResult {
  const last = messagesOfRun(sessionKey, sessionId).findLast(({ role }) => role === "assistant")
  const { provider, model } = last?.role === "assistant" ? last : {}
  const shared = { durationMs: clockTime() - runAtMs, provider, model }
  const summary = lastReply(sessionKey, sessionId) || undefined
  switch (end.outcome) {
    case "completed":
      return { status: "ok", summary, ...shared }
    // Without the summary, since the application would show it instead of the error.
    case "failed":
      return { status: "error", error: end.message, ...shared }
    case "length":
    case "aborted":
      return { status: "error", error: cause === "gateway stops" ? wasInterrupted : wasStopped, ...shared }
  }
}
