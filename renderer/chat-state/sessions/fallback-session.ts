import { agentIdFromSessionKey, agentSessionKey, isCronSessionKey } from "../../../common/session-keys.ts"
import type { ChatSessionSummary } from "../types.ts"

/** The latest chat of the same agent, else the latest of all. */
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
