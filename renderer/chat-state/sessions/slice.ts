import { agentSessionKey } from "../../../common/session-keys.ts"
import type { SessionFields } from "../types.ts"

/** Every agent has a main session; this one is there before anything is known of the gateway. */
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
