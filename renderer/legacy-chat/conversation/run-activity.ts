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

/**
 * The name of the call by which the gateway shows that it pauses before a retry. No tool runs then, and the agent
 * continues its text afterwards.
 */
const pauseCall = "wait"

/** Whether a tool has started, and its end hasn't been reported. */
export function isRunToolRunning(run: Run): boolean {
  const open = new Set<string>()
  for (const event of run?.events ?? []) {
    const isBegun = event.type === "tool.started" || event.type === "tool.updated"
    if (isBegun && event.name !== pauseCall) open.add(event.toolCallId)
    else if (event.type === "tool.completed") open.delete(event.toolCallId)
  }
  return open.size > 0
}
