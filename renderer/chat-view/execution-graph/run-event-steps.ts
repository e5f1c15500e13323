import type {
  ApprovalUpdatedEvent,
  CommandOutputEvent,
  RuntimeEvent,
  ToolCompletedEvent,
  ToolStartedEvent,
  ToolUpdatedEvent,
} from "../../../common/runtime-event.ts"
import type { RunRecord } from "../../chat-state/types.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { groupStepBranches } from "./branches.ts"
import { type ExecutionStep, stepDetailText, upsertStep } from "./steps.ts"

/** Returns the steps of a run, from the events that the gateway has reported. */
export function projectRunEventSteps(run: Pick<RunRecord, "events"> | null | undefined): ExecutionStep[] {
  const steps: ExecutionStep[] = []
  for (const event of run?.events ?? []) {
    if (event.type === "approval.updated" && applyResolution(steps, event)) continue
    const step = stepOf(event)
    if (step) upsertStep(steps, step)
  }
  return groupStepBranches(steps)
}

function stepOf(event: RuntimeEvent): ExecutionStep | undefined {
  switch (event.type) {
    case "tool.started":
    case "tool.updated":
    case "tool.completed":
      return toolStep(event)
    case "command.output":
      return {
        id: `${event.itemId ?? event.toolCallId ?? event.name ?? "command"}:output`,
        label: event.title ?? `${event.name ?? "Command"} output`,
        status: outputStatus(event),
        kind: "message",
        detail: stepDetailText(isPause(event) ? translateMessage(event.output ?? "") : event.output),
        depth: 1,
      }
    case "patch.completed":
      return {
        id: `${event.itemId ?? event.toolCallId ?? event.name ?? "patch"}:patch`,
        label: event.title ?? event.name ?? "Patch",
        status: "completed",
        kind: "system",
        detail: stepDetailText(event.summary),
        depth: 1,
      }
    case "approval.updated":
      return {
        id: `${event.itemId ?? event.toolCallId ?? "approval"}:approval`,
        label: event.title ?? "Approval",
        status: approvalStatus(event),
        kind: "system",
        detail: stepDetailText(event.message),
        depth: 1,
      }
  }
}

/** The gateway reports a pause before a retry like a call of a tool named "wait", with the reason as output. */
const isPause = ({ name }: { name?: string }) => name === "wait"

function toolStep(event: ToolStartedEvent | ToolUpdatedEvent | ToolCompletedEvent): ExecutionStep {
  const step = { id: event.toolCallId, label: event.name, kind: "tool", depth: 1 } as const
  if (isPause(event)) return { ...step, status: event.type === "tool.completed" ? "completed" : "running" }
  if (event.name === "ask") {
    const { model } = ((event.type === "tool.started" && event.args) || {}) as { model?: unknown }
    return { ...step, status: "completed", detail: stepDetailText(model) }
  }
  if (event.type === "tool.updated") {
    return { ...step, status: "running", detail: stepDetailText(event.partialResult) }
  }
  if (event.type === "tool.completed") {
    return { ...step, status: event.isError ? "error" : "completed", detail: stepDetailText(event.result) }
  }
  const { url } = (event.args ?? {}) as { url?: unknown }
  const isFetch = event.name === "web_fetch" && typeof url === "string"
  return { ...step, status: "running", detail: stepDetailText(event.args), ...(isFetch && { url }) }
}

function outputStatus({ status, phase }: CommandOutputEvent): ExecutionStep["status"] {
  if (status === "failed" || status === "error") return "error"
  return phase === "end" ? "completed" : "running"
}

function approvalStatus({ status, phase }: ApprovalUpdatedEvent): ExecutionStep["status"] {
  if (status === "denied" || status === "failed") return "error"
  return phase === "resolved" ? "completed" : "running"
}

/** Shows the automatic answer to a question at its tool call. Returns false if there is none. */
function applyResolution(steps: ExecutionStep[], event: ApprovalUpdatedEvent): boolean {
  const { toolCallId, resolution } = event
  const index = steps.findIndex(({ id }) => id === toolCallId)
  if (!toolCallId || !resolution || index < 0) return false
  steps[index] = { ...steps[index]!, approvalResolution: resolution }
  return true
}
