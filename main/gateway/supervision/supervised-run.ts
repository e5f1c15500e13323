import type { RunPhase } from "../../../common/gateway-health.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { runPhaseOf } from "./run-phase.ts"

type AttemptState = "idle" | "attempting" | "acknowledged"

/** A process that a tool has left running, and whose progress it reports. */
interface ProcessLease {
  toolCallId: string
  processSessionId: string
}

/** The state of a run that is watched for progress. Its times are those of a monotonic clock. */
export interface SupervisedRun {
  readonly runId: string
  sessionKey?: string
  phase: RunPhase
  processLease?: ProcessLease
  lastMeaningfulProgressAt: number
  assistantTextFingerprint?: string
  /** The assistant's text so far. */
  assistantText: string
  recoveryState: AttemptState
  recoveryFailures: number
  recoveryStartedAt?: number
  abortState: AttemptState
  abortAcknowledgedAt?: number
}

export const createSupervisedRun = (runId: string, now: number): SupervisedRun => ({
  runId,
  phase: "starting",
  lastMeaningfulProgressAt: now,
  assistantText: "",
  recoveryState: "idle",
  recoveryFailures: 0,
  abortState: "idle",
})

export function applyEvent(run: SupervisedRun, event: RuntimeEvent, now: number): void {
  run.sessionKey = event.sessionKey ?? run.sessionKey
  run.processLease = leaseAfter(event, run.processLease)
  run.phase = run.processLease ? "tool" : runPhaseOf(event, run.phase)
  if (isMeaningfulProgress(event, run.assistantTextFingerprint)) run.lastMeaningfulProgressAt = now
  if (event.type === "assistant.delta") {
    const { text, delta = "" } = event
    run.assistantTextFingerprint = text || delta || run.assistantTextFingerprint
    run.assistantText = text || run.assistantText + delta
  }
  // After any event, only the run's progress counts, and no longer when it was recovered or aborted.
  run.recoveryStartedAt = undefined
  run.abortAcknowledgedAt = undefined
}

/**
 * Returns the process that the run now waits for. Any event but a further report on the same process ends that wait.
 */
function leaseAfter(event: RuntimeEvent, old: ProcessLease | undefined): ProcessLease | undefined {
  if (event.type !== "tool.updated") return undefined
  const { toolCallId, processSessionId, effectiveProgress } = event
  if (toolCallId && processSessionId && effectiveProgress !== undefined)
    return { toolCallId, processSessionId }
  return old?.toolCallId === toolCallId ? old : undefined
}

const alwaysProgress = new Set<RuntimeEvent["type"]>([
  "run.started",
  "tool.started",
  "tool.completed",
  "command.output",
  "patch.completed",
  "run.continuation_requested",
  "run.verification_started",
  "run.verification_completed",
])

/**
 * Whether an event shows progress. A model that repeats itself or only thinks makes none, as far as anybody can tell.
 */
function isMeaningfulProgress(event: RuntimeEvent, lastText: string | undefined): boolean {
  if (event.type === "assistant.delta") {
    const said = event.text || event.delta
    return Boolean(said) && said !== lastText
  }
  if (event.type === "tool.updated") return event.effectiveProgress === true
  return alwaysProgress.has(event.type)
}

/** Whether the run can count as stalled. A plain tool call or a question to the user may take any time. */
export const canStall = ({ phase, processLease }: SupervisedRun) =>
  phase === "starting" || phase === "model" || phase === "thinking" || processLease !== undefined
