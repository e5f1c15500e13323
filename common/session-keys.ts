export interface CronSessionKey {
  agentId: string
  jobId: string
  runSessionId?: string
}

/** "agent:<agent>:cron:<job>", or one run of the job: "…:run:<session>". */
export function parseCronSessionKey(key: string): CronSessionKey | null {
  const [prefix, agentId, kind, jobId, run, runSessionId, ...rest] = key.split(":")
  if (prefix !== "agent" || kind !== "cron" || !jobId || rest.length > 0) return null
  const job = { agentId: agentId || "main", jobId }
  if (run === undefined) return job
  return run === "run" && runSessionId ? { ...job, runSessionId } : null
}

export const isCronSessionKey = (key: string) => parseCronSessionKey(key) !== null

export const agentIdFromSessionKey = (key: string) =>
  (key.startsWith("agent:") && key.split(":")[1]) || "main"
