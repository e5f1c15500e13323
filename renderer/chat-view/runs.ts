import type { ChatAdmission } from "../../common/chat-admission.ts"
import type { ChatState, RunRecord } from "../chat-state/types.ts"

const activityTime = ({ startedAt = 0, endedAt = 0, events }: RunRecord) =>
  events.reduce((latest, { ts = 0 }) => Math.max(latest, ts), Math.max(startedAt, endedAt))

/** The run that a recovery follows, else the session's latest one. */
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

/** What became of the session's newest prompt at the gateway, as long as that is worth telling. */
export function findAdmission(admissions: ChatState["admissions"], sessionKey: string): ChatAdmission | null {
  const newest = Object.values(admissions)
    .filter(admission => admission.sessionKey === sessionKey)
    .sort((one, other) => other.sequence - one.sequence || other.updatedAt - one.updatedAt)[0]
  return newest && newest.state !== "completed" ? newest : null
}
