import { isUnfinished } from "../runs/admissions.ts"
import { isRecordOver } from "../runs/run-record.ts"
import type { RunFields } from "../types.ts"

/** Runs that the user has stopped. Their late events must not start the turn again. */
export const stoppedRuns = new Set<string>()

/**
 * Whether a run has ended. If the connection is lost, the application itself reports all runs as ended, so the
 * gateway's admissions take precedence.
 */
export function isRunOver({ runtimeRuns, admissions }: RunFields, runId: string): boolean {
  if (stoppedRuns.has(runId)) return true
  const ofRun = Object.values(admissions).filter(admission => admission.runId === runId)
  return ofRun.length > 0 ? !ofRun.some(isUnfinished) : isRecordOver(runtimeRuns[runId])
}
