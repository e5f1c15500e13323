import type { RunFields } from "../types.ts"

export const initialRuns: RunFields = { runtimeRuns: {}, admissions: {} }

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
