import { textIn } from "../protocol/messages.ts"
import type { RunEnd, RunEvent, RunInfo, ToolCall } from "../protocol/run-events.ts"
import { broadcast } from "./connection.ts"

type AgentEvent = { stream: string; data: object; resumedFromRunId?: string }

const sequences = new Map<string, number>()

/** Broadcasts the events of all runs. */
export function broadcastAgentEvents(event: RunEvent, run: RunInfo) {
  if (event.type === "test agent event") {
    const { runId, sessionKey } = run
    return broadcast("agent", { runId, sessionKey, ts: Date.now(), ...event.payload })
  }
  for (const { stream, data, resumedFromRunId } of eventsFor(event, run)) {
    const seq = (sequences.get(run.runId) ?? 0) + 1
    sequences.set(run.runId, seq)
    const { runId, sessionKey } = run
    broadcast("agent", { stream, runId, sessionKey, seq, ts: Date.now(), resumedFromRunId, data })
  }
  if (event.type === "ended") sequences.delete(run.runId)
}

function eventsFor(event: RunEvent, run: RunInfo): AgentEvent[] {
  switch (event.type) {
    case "started": {
      const data = { phase: "start", startedAt: event.startedAt }
      return [{ stream: "lifecycle", resumedFromRunId: event.resumedFromRunId, data }]
    }
    case "text":
      return [{ stream: "assistant", data: piece(event) }]
    case "thought":
      return [{ stream: "thinking", data: piece(event) }]
    case "tool started":
      return [{ stream: "tool", data: { phase: "start", ...named(event), args: event.input } }]
    case "tool output":
      return [{ stream: "command_output", data: { ...item(event), output: event.output, status: "running" } }]
    case "tool ended":
      return toolEnded(event)
    case "question":
      return [
        { stream: "approval", data: approval(event.questionId, event.toolCall, "requested", "pending") },
      ]
    case "question answered": {
      const status = event.allowed ? "approved" : "denied"
      return [{ stream: "approval", data: approval(event.questionId, event.toolCall, "resolved", status) }]
    }
    case "approval": {
      // The `itemId` has the same form as for the approvals that the application grants automatically.
      const phase = event.status === "pending" ? "requested" : "resolved"
      return [
        {
          stream: "approval",
          data: approval(`${event.toolCallId}:workshop-approval`, event, phase, event.status),
        },
      ]
    }
    case "ended":
      return [
        { stream: "lifecycle", data: { endedAt: event.endedAt, origin: run.origin, ...endOf(event, run) } },
      ]
    default:
      return []
  }
}

/**
 * Returns the fields for a piece of a reply. The application drops a delta that is only whitespace, so it also gets the
 * whole text so far.
 */
const piece = ({ delta, text }: { delta: string; text: string }) =>
  delta.trim() ? { delta } : { delta, text }

const named = ({ toolCallId, name }: ToolCall) => ({ toolCallId, name })
const item = (call: ToolCall) => ({ itemId: call.toolCallId, ...named(call), title: call.title })

const approval = (itemId: string, { toolCallId, title, kind }: ToolCall, phase: string, status: string) => ({
  itemId,
  toolCallId,
  title,
  kind,
  phase,
  status,
})

function toolEnded(event: Extract<RunEvent, { type: "tool ended" }>): AgentEvent[] {
  const { content, isError, details, kind } = event
  const { added, modified, deleted } = details
  const result = { phase: "result", ...named(event), result: { content, details }, isError }
  const summary = textIn(content)
  const command = { ...item(event), ...details, phase: "end" }
  return [
    ...(kind === "execute" ? [{ stream: "command_output", data: command }] : []),
    ...(kind === "edit" && !isError
      ? [{ stream: "patch", data: { ...item(event), summary, added, modified, deleted } }]
      : []),
    { stream: "tool", data: result },
  ]
}

/**
 * Returns the fields for the end of a run. A normal end has no `stopReason`, or the page would show a stopped reply.
 */
function endOf(end: RunEnd, run: RunInfo) {
  switch (end.outcome) {
    case "completed":
      return { phase: "completed" }
    case "aborted":
      return { phase: "aborted" }
    case "length":
      return { phase: "error", stopReason: "length" }
    case "failed":
      // The response to a pending prompt already contains the error, which the page would show twice.
      return { phase: "error", ...(!run.promptIsOpen() && { error: end.message }) }
  }
}
