import type { CronHistoryMessage } from "../../../../common/host/cron.ts"
import type { JsonObject } from "../../../../common/plain-object.ts"
import { millisecondsOf } from "../../../chat/sessions/transcript-record.ts"
import { stringOrEmpty, trimmedText } from "../../../core/text-of.ts"

/** Describes a run as a message of the task's chat. Returns undefined if the run has no time. */
export function runToMessage(run: JsonObject, index: number): CronHistoryMessage | undefined {
  const timestamp = millisecondsOf(run.ts) ?? millisecondsOf(run.runAtMs)
  if (timestamp === undefined) return undefined
  const failed = stringOrEmpty(run.status).toLowerCase() === "error"
  const fallback = failed ? "Scheduled task failed." : "Scheduled task completed."
  const text = trimmedText(run.summary) ?? trimmedText(run.error) ?? fallback
  const prefix = failed && !/^run failed:/i.test(text) ? "Run failed: " : ""
  const details = [durationOf(run), modelOf(run)].filter(Boolean).join(" | ")
  return {
    id: `cron-run-${run.sessionId || run.ts || index}`,
    role: failed ? "system" : "assistant",
    content: [prefix + text, ...(details ? [details] : [])].join("\n\n"),
    timestamp,
    ...(failed && { isError: true }),
  }
}

function durationOf({ durationMs }: JsonObject): string | undefined {
  if (typeof durationMs !== "number" || !Number.isFinite(durationMs) || !durationMs) return undefined
  if (durationMs < 1000) return `Duration: ${Math.round(durationMs)}ms`
  const seconds = durationMs / 1000
  return `Duration: ${seconds < 10 ? seconds.toFixed(1) : Math.round(seconds)}s`
}

function modelOf({ provider, model }: JsonObject): string | undefined {
  if (!model) return undefined
  return `Model: ${provider ? `${provider}/` : ""}${model}`
}
