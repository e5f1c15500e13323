import type { ChatAdmission } from "../../common/chat-admission.ts"
import type { ChatState, RunRecord } from "../chat-state/types.ts"

const activityTime = ({ startedAt = 0, endedAt = 0, events }: RunRecord) =>
  events.reduce((latest, { ts = 0 }) => Math.max(latest, ts), Math.max(startedAt, endedAt))

/** Returns the run that the session's recovery names, or else the session's latest run. */
export function findRun(
  runs: ChatState["runtimeRuns"],
  sessionKey: string,
  recoveredRunId: string | undefined,
): RunRecord | null {
  const recovered = recoveredRunId === undefined ? undefined : runs[recoveredRunId]
  if (recovered) return recovered
  let latest: RunRecord | null = null
  for (const run of Object.values(runs)) {
    if (run.sessionKey !== sessionKey) continue
    if (!latest || activityTime(run) >= activityTime(latest)) latest = run
  }
  return latest
}

/** Returns the admission of the session's newest prompt, or null if that prompt has completed. */
export function findAdmission(admissions: ChatState["admissions"], sessionKey: string): ChatAdmission | null {
  const newest = Object.values(admissions)
    .filter(admission => admission.sessionKey === sessionKey)
    .sort((one, other) => other.sequence - one.sequence || other.updatedAt - one.updatedAt)[0]
  return newest && newest.state !== "completed" ? newest : null
}
