import { formatTime } from "../../../core/format-time.ts"
import { findPreset } from "./presets.ts"

/** When a chosen schedule comes next, as text. Only the gateway reckons other expressions. */
export function previewNextRun(expression: string, now = new Date()): string | null {
  const next = findPreset(expression)?.next(now)
  return (next && formatTime(next)) ?? null
}
