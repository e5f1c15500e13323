/** Every chat has a key of this form, and each agent a main chat from the beginning. */
export const agentSessionKey = (agentId: string, chat = "main") => `agent:${agentId}:${chat}`

/** Some callers name a chat in an older way, without its agent. */
export const isAgentSessionKey = (key: unknown): key is string =>
  typeof key === "string" && key.startsWith("agent:")

export const isMainSessionKey = (key: string) => key.endsWith(":main")

export const agentIdFromSessionKey = (key: string) => (isAgentSessionKey(key) && key.split(":")[1]) || "main"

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
