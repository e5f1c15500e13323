import { isActive } from "../runs/admissions.ts"
import { isRunOver } from "../runs/run-record.ts"
import type { RunFields } from "../types.ts"

/** By the user. What still comes of these is late: it must not begin their turn again. */
export const stoppedRuns = new Set<string>()

/**
 * Whether nothing more is to come of a run. When the connection is lost the application ends all runs by itself: the
 * gateway's word counts for more.
 */
export function isOver({ runtimeRuns, admissions }: RunFields, runId: string): boolean {
  if (stoppedRuns.has(runId)) return true
  const ofRun = Object.values(admissions).filter(admission => admission.runId === runId)
  return ofRun.length > 0 ? !ofRun.some(isActive) : isRunOver(runtimeRuns[runId])
}
