import { agentIdFromSessionKey, agentSessionKey, isCronSessionKey } from "../../../common/session-keys.ts"
import type { ChatSessionSummary } from "../types.ts"

/** Returns the latest chat of the same agent or, failing that, of any agent. Ignores scheduled tasks. */
export function pickFallbackSessionKey(
  currentKey: string,
  sessions: readonly ChatSessionSummary[],
): string | null {
  const latest = sessions
    .filter(({ key }) => !isCronSessionKey(key))
    .sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0))
  const agent = agentSessionKey(agentIdFromSessionKey(currentKey), "")
  return (latest.find(({ key }) => key.startsWith(agent)) ?? latest[0])?.key ?? null
}
