import i18next from "i18next"
import { translateMessage } from "../translate-message.ts"

export interface CronOutcome {
  status: string
  resultText?: string
  errorText?: string
  historyState?: "available" | "unavailable"
}

export type CronResultKind =
  { kind: "result" | "error"; text: string } | { kind: "unavailable" | "empty" | "failed" }

/** Returns what to show when a scheduled run has ended. */
export function cronRunResultKind(outcome: CronOutcome): CronResultKind {
  const { status, resultText, errorText, historyState } = outcome
  if (status !== "completed") {
    const text = errorText?.trim()
    return text ? { kind: "error", text } : { kind: "failed" }
  }
  if (historyState === "unavailable") return { kind: "unavailable" }
  const text = resultText?.trim()
  return text ? { kind: "result", text } : { kind: "empty" }
}

const fixedTexts = {
  unavailable: "common:cronResult.unavailable",
  empty: "common:cronResult.completedEmpty",
  failed: "common:cronResult.failed",
} as const

export function cronResultMessage(outcome: CronOutcome): string {
  const result = cronRunResultKind(outcome)
  if (result.kind === "error") return translateMessage(result.text)
  return "text" in result ? result.text : i18next.t(fixedTexts[result.kind])
}
