import { formatTime } from "../../../core/format-time.ts"
import { findPreset } from "./presets.ts"

/**
 * Returns the next run of a preset as text. Null for other expressions, since only the gateway can calculate their
 * runs.
 */
export function previewNextRun(expression: string, now = new Date()): string | null {
  const next = findPreset(expression)?.next(now)
  return (next && formatTime(next)) ?? null
}
