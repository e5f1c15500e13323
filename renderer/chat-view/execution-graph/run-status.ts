import type { TFunction } from "i18next"
import type { RunRecord } from "../../chat-state/types.ts"

export interface RunStatus {
  label: string
  detail?: string
  tone: "neutral" | "ok" | "danger"
}

/** The line that says how a run fares, when there is something to say. */
export function runStatusOf(run: RunRecord | null | undefined, t: TFunction<"chat">): RunStatus | undefined {
  if (!run) return undefined
  const { status, taskPhase, verificationFailures = [] } = run
  if (status === "blocked") {
    return { label: t("executionGraph.blocked"), detail: run.blockedReason, tone: "danger" }
  }
  if (status === "aborted") return { label: t("executionGraph.cancelled"), tone: "neutral" }
  if (status === "completed") return { label: t("executionGraph.completedWithEvidence"), tone: "ok" }
  if (verificationFailures.length > 0) {
    return {
      label: t("executionGraph.verificationFailed"),
      detail: verificationFailures.join(", "),
      tone: "danger",
    }
  }
  if (taskPhase === "verifying" || status === "verifying") {
    return { label: t("executionGraph.verifying"), tone: "neutral" }
  }
  if (taskPhase === "continuing") {
    const round = run.continuationRound || 1
    return { label: t("executionGraph.continuing", { round }), tone: "neutral" }
  }
}
