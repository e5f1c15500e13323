const agentIdPattern = /^[A-Za-z0-9][A-Za-z0-9_-]*$/

/** Splits `agent:<agentId>:<rest>`. Throws for an invalid agent id, since it becomes a folder name (path traversal). */
export function parseSessionKey(key: unknown): { agentId: string; rest: string } {
  const [prefix, agentId = "", ...rest] = typeof key === "string" ? key.split(":") : []
  if (prefix !== "agent" || !agentIdPattern.test(agentId) || !rest.join(":")) {
    throw new Error(`Invalid session key: ${String(key)}`)
  }
  return { agentId, rest: rest.join(":") }
}
