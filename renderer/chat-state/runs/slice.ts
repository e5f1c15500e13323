import type { RunFields } from "../types.ts"

export const initialRuns: RunFields = { runtimeRuns: {}, admissions: {} }

/** Of a chat's latest runs something may still come after their end, and the page shows the last one. */
const mostEnded = 10

/** Without those of a chat that ended long ago: each change copies what is known of all runs. */
export function withoutOldRuns<Run extends { sessionKey?: string }>(
  runs: Record<string, Run>,
  sessionKey: string | undefined,
  isOver: (run: Run) => boolean,
): Record<string, Run> {
  const entries = Object.entries(runs)
  const ended = entries.filter(([, run]) => run.sessionKey === sessionKey && isOver(run))
  if (ended.length <= mostEnded) return runs
  const old = new Set(ended.slice(0, -mostEnded))
  return Object.fromEntries(entries.filter(entry => !old.has(entry)))
}

/** With its session everything that is known of its runs goes. */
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
