import type { RunPhase } from "../../../common/gateway-health.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"

const phases: Partial<Record<RuntimeEvent["type"], RunPhase>> = {
  "run.started": "starting",
  "assistant.delta": "model",
  "thinking.delta": "thinking",
  "tool.started": "tool",
  "tool.updated": "tool",
  "tool.completed": "tool",
  "command.output": "command",
  "patch.completed": "patch",
  "approval.updated": "approval",
}

export const runPhaseOf = ({ type }: RuntimeEvent, previous: RunPhase = "starting"): RunPhase =>
  phases[type] ?? previous

const ends = new Set<RuntimeEvent["type"]>(["run.ended", "run.completed", "run.blocked", "run.cancelled"])

export const isRunEnd = ({ type }: RuntimeEvent) => ends.has(type)
