/** Returns the session key of an agent's chat. Each agent has a chat "main" from the start. */
export const agentSessionKey = (agentId: string, chat = "main") => `agent:${agentId}:${chat}`

/** Whether a session key has the current form. Some callers use an older form, without the agent. */
export const isAgentSessionKey = (key: unknown): key is string =>
  typeof key === "string" && key.startsWith("agent:")

export const isMainSessionKey = (key: string) => key.endsWith(":main")

export const agentIdFromSessionKey = (key: string) => (isAgentSessionKey(key) && key.split(":")[1]) || "main"

export interface CronSessionKey {
  agentId: string
  jobId: string
  runSessionId?: string
}

/**
 * Parses the key of a scheduled task's chat, "agent:<agent>:cron:<job>", or of one of its runs, "…:run:<session>".
 * Returns null for any other key.
 */
export function parseCronSessionKey(key: string): CronSessionKey | null {
  const [prefix, agentId, kind, jobId, run, runSessionId, ...rest] = key.split(":")
  if (prefix !== "agent" || kind !== "cron" || !jobId || rest.length > 0) return null
  const job = { agentId: agentId || "main", jobId }
  if (run === undefined) return job
  return run === "run" && runSessionId ? { ...job, runSessionId } : null
}

export const isCronSessionKey = (key: string) => parseCronSessionKey(key) !== null
