import type { UiTelemetryEntry } from "../../../core/ui-telemetry.ts"

export interface EventSummary {
  event: string
  count: number
  errorCount: number
  slowCount: number
  totalDuration: number
  /** The number of events with a duration. */
  timedCount: number
}

const slowMs = 800
const maxEvents = 12

export function summarizeTelemetry(entries: readonly UiTelemetryEntry[]) {
  const summaries = new Map<string, EventSummary>()
  for (const { event, payload } of entries) {
    const summary = summaries.get(event) ?? emptySummary(event)
    summaries.set(event, summary)
    summary.count++
    if (event.endsWith("_error") || event.includes("request_error")) summary.errorCount++
    const { durationMs } = payload
    if (typeof durationMs !== "number" || !Number.isFinite(durationMs)) continue
    summary.timedCount++
    summary.totalDuration += durationMs
    if (durationMs >= slowMs) summary.slowCount++
  }
  const all = [...summaries.values()]
  return {
    errorCount: all.reduce((sum, { errorCount }) => sum + errorCount, 0),
    slowCount: all.reduce((sum, { slowCount }) => sum + slowCount, 0),
    /** The most frequent events first. */
    events: all.toSorted((a, b) => b.count - a.count).slice(0, maxEvents),
  }
}

const emptySummary = (event: string): EventSummary => ({
  event,
  count: 0,
  errorCount: 0,
  slowCount: 0,
  totalDuration: 0,
  timedCount: 0,
})
