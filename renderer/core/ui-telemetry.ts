import { create } from "zustand"

/** A measurement of the page. It never leaves the machine. */
export interface UiTelemetryEntry {
  id: number
  event: string
  /** The time of day, to the millisecond. */
  ts: string
  /** How often the event has happened since the page was opened or the list was cleared. */
  count: number
  payload: { durationMs?: unknown; [field: string]: unknown }
}

const maxEntries = 200

/** The latest entries, the oldest of them first. */
export const useUiTelemetry = create<{ entries: readonly UiTelemetryEntry[] }>()(() => ({ entries: [] }))

let lastId = 0
const counts = new Map<string, number>()

export function recordUiTelemetry(event: string, payload: UiTelemetryEntry["payload"]): void {
  const count = (counts.get(event) ?? 0) + 1
  counts.set(event, count)
  const entry = { id: ++lastId, event, ts: timeOfDay(new Date()), count, payload }
  useUiTelemetry.setState(({ entries }) => ({ entries: [...entries.slice(1 - maxEntries), entry] }))
}

export function clearUiTelemetry(): void {
  counts.clear()
  useUiTelemetry.setState({ entries: [] })
}

const timeOfDay = (date: Date) =>
  `${date.toTimeString().slice(0, 8)}.${String(date.getMilliseconds()).padStart(3, "0")}`
