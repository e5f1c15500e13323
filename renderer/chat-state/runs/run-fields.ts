import type { RunFields } from "../types.ts"

export const initialRuns: RunFields = { runtimeRuns: {}, admissions: {} }

/** Ended runs per chat. Events can still arrive after a run's end, and the page shows the last run. */
const maxEndedRuns = 10

/** Removes a chat's oldest ended runs, since each change copies the records of all runs. */
export function withoutOldRuns<Run extends { sessionKey?: string }>(
  runs: Record<string, Run>,
  sessionKey: string | undefined,
  isOver: (run: Run) => boolean,
): Record<string, Run> {
  const entries = Object.entries(runs)
  const ended = entries.filter(([, run]) => run.sessionKey === sessionKey && isOver(run))
  if (ended.length <= maxEndedRuns) return runs
  const old = new Set(ended.slice(0, -maxEndedRuns))
  return Object.fromEntries(entries.filter(entry => !old.has(entry)))
}

/** Removes the runs of deleted sessions. */
export function withoutRunsOf(
  { runtimeRuns, admissions }: RunFields,
  sessionKeys: readonly string[],
): RunFields {
  const isKept = ([, { sessionKey = "" }]: [string, { sessionKey?: string }]) =>
    !sessionKeys.includes(sessionKey)
  return {
    runtimeRuns: Object.fromEntries(Object.entries(runtimeRuns).filter(isKept)),
    admissions: Object.fromEntries(Object.entries(admissions).filter(isKept)),
  }
}
