import { agentSessionKey } from "../../../common/session-keys.ts"
import type { SessionFields } from "../types.ts"

/** Every agent has a main session. This one is open until the first list arrives. */
export const defaultSessionKey = agentSessionKey("main")

export const initialSessions: SessionFields = {
  sessions: [],
  sessionsListed: false,
  currentSessionKey: defaultSessionKey,
  currentAgentId: "main",
  sessionLabels: {},
  sessionLastActivity: {},
  sessionUserActivity: {},
}
