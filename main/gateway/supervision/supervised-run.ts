import type { RunPhase } from "../../../common/gateway-health.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { runPhaseOf } from "./run-phase.ts"

type AttemptState = "idle" | "attempting" | "acknowledged"

/** A process that a tool left running and whose progress it reports. */
interface ProcessLease {
  toolCallId: string
  processSessionId: string
}

/** What is known of a run that is watched for progress. All moments are those of a monotonic clock. */
export interface SupervisedRun {
  readonly runId: string
  sessionKey?: string
  phase: RunPhase
  processLease?: ProcessLease
  lastMeaningfulProgressAt: number
  assistantTextFingerprint?: string
  /** What the assistant has said so far. */
  assistantText: string
  recoveryState: AttemptState
  recoveryFailures: number
  recoveryStartedAt?: number
  abortState: AttemptState
  abortAcknowledgedAt?: number
}

export const watchNewRun = (runId: string, now: number): SupervisedRun => ({
  runId,
  phase: "starting",
  lastMeaningfulProgressAt: now,
  assistantText: "",
  recoveryState: "idle",
  recoveryFailures: 0,
  abortState: "idle",
})

export function followRun(run: SupervisedRun, event: RuntimeEvent, now: number): void {
  run.sessionKey = event.sessionKey ?? run.sessionKey
  run.processLease = leaseAfter(event, run.processLease)
  run.phase = run.processLease ? "tool" : runPhaseOf(event, run.phase)
  if (isMeaningfulProgress(event, run.assistantTextFingerprint)) run.lastMeaningfulProgressAt = now
  if (event.type === "assistant.delta") {
    const { text, delta = "" } = event
    run.assistantTextFingerprint = text || delta || run.assistantTextFingerprint
    run.assistantText = text || run.assistantText + delta
  }
  // A run that moves again is judged by its progress alone.
  run.recoveryStartedAt = undefined
  run.abortAcknowledgedAt = undefined
}

/** Any event but a further report on the same process ends the lease. */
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

/** A model that repeats itself or only thinks gets nowhere, as far as anybody can tell. */
function isMeaningfulProgress(event: RuntimeEvent, lastText: string | undefined): boolean {
  if (event.type === "assistant.delta") {
    const said = event.text || event.delta
    return Boolean(said) && said !== lastText
  }
  if (event.type === "tool.updated") return event.effectiveProgress === true
  return alwaysProgress.has(event.type)
}

/** A plain tool call or a question to the user may take as long as it likes. */
export const canStall = ({ phase, processLease }: SupervisedRun) =>
  phase === "starting" || phase === "model" || phase === "thinking" || processLease !== undefined
