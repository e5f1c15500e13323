import type { CronResult } from "../../../common/cron-result.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"

export function matchCronSessionKey(sessionKey: string) {
  const [, agentId, jobId] = /^agent:([^:]+):cron:([^:]+)$/.exec(sessionKey) ?? []
  return agentId && jobId ? { agentId, jobId } : undefined
}

/** Returns the result of a scheduled task if the event ends its run, otherwise undefined. */
export function buildCronResult(event: RuntimeEvent): CronResult | undefined {
  if (event.type !== "run.ended" || !event.sessionKey) return undefined
  const task = matchCronSessionKey(event.sessionKey)
  // The user can write in a task's chat, too, and then it isn't the task that has ended.
  if (!task || (event.origin && event.origin !== "task")) return undefined
  const { sessionKey, runId, endedAt, status, error } = event
  return {
    ...task,
    sessionKey,
    runId,
    endedAt,
    status,
    errorText: error,
    historyState: "available",
    deliveryId: runId ? `${sessionKey}|${runId}` : `${sessionKey}|ended:${endedAt ?? "unknown"}`,
  }
}
