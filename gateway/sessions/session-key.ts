const agentIdPattern = /^[A-Za-z0-9][A-Za-z0-9_-]*$/

/** Splits `agent:<agentId>:<rest>`. The agent id becomes a folder name, so anything else is refused here. */
export function parseSessionKey(key: unknown): { agentId: string; rest: string } {
  const [prefix, agentId = "", ...rest] = typeof key === "string" ? key.split(":") : []
  if (prefix !== "agent" || !agentIdPattern.test(agentId) || !rest.join(":")) {
    throw new Error(`Invalid session key: ${String(key)}`)
  }
  return { agentId, rest: rest.join(":") }
}
