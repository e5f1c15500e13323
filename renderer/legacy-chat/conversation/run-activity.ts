import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import type { RunRecord } from "../../chat-state/types.ts"

type Run = RunRecord | null | undefined

const toolEvents: readonly RuntimeEvent["type"][] = [
  "tool.started",
  "tool.updated",
  "tool.completed",
  "command.output",
  "patch.completed",
  "approval.updated",
]

export const hasToolActivity = (run: Run): boolean =>
  run?.events.some(({ type }) => toolEvents.includes(type)) ?? false

export const isRunning = (run: Run): boolean => run?.status === "running" || run?.status === "verifying"

/** A tool was started, and its end has not been told. */
export function isRunToolRunning(run: Run): boolean {
  const open = new Set<string>()
  for (const event of run?.events ?? []) {
    if (event.type === "tool.started" || event.type === "tool.updated") open.add(event.toolCallId)
    else if (event.type === "tool.completed") open.delete(event.toolCallId)
  }
  return open.size > 0
}
