import type { TFunction } from "i18next"
import type { RunRecord } from "../../chat-state/types.ts"

export interface RunStatus {
  label: string
  detail?: string
  tone: "neutral" | "ok" | "danger"
}

type Run = RunRecord | null | undefined

/**
 * Returns which status a run's graph shows, or undefined if there is nothing to say. A run that completed has none
 * without evidence.
 */
function statusKind(run: Run) {
  if (!run) return undefined
  const { status, taskPhase, verificationFailures = [], completionEvidence = [] } = run
  if (status === "blocked") return "blocked"
  // The admission's line says that the run was aborted, and why.
  if (status === "aborted") return undefined
  if (status === "completed") return completionEvidence.length > 0 ? "completedWithEvidence" : undefined
  if (verificationFailures.length > 0) return "verificationFailed"
  if (taskPhase === "verifying" || status === "verifying") return "verifying"
  return taskPhase === "continuing" ? "continuing" : undefined
}

/** Whether a run has a status to show. Its graph is then shown even without steps. */
export const hasRunStatus = (run: Run): boolean => statusKind(run) !== undefined

const tones = { blocked: "danger", verificationFailed: "danger", completedWithEvidence: "ok" } as const

/** Returns the line that shows a run's status, if it has one. */
export function runStatusOf(run: Run, t: TFunction<"chat">): RunStatus | undefined {
  const kind = statusKind(run)
  if (!run || !kind) return undefined
  const { blockedReason, verificationFailures = [], continuationRound } = run
  const details = { blocked: blockedReason, verificationFailed: verificationFailures.join(", ") }
  return {
    label: t(`executionGraph.${kind}`, { round: continuationRound || 1 }),
    detail: kind in details ? details[kind as keyof typeof details] : undefined,
    tone: kind in tones ? tones[kind as keyof typeof tones] : "neutral",
  }
}
