import i18next from "i18next"
import type { ChatSessionSummary, ChatState } from "../types.ts"

type Sessions = ChatSessionSummary[]

export const findSession = (sessions: Sessions, key: string) => sessions.find(session => session.key === key)

/** Returns the entry of a new chat, in which nobody has written yet. */
export const newChatEntry = (key: string): ChatSessionSummary => ({
  key,
  displayName: i18next.t("common:sidebar.newChat"),
  createdLocally: true,
})

/** Changes a session's entry, or adds it. */
export function withEntry(sessions: Sessions, key: string, change: Partial<ChatSessionSummary>): Sessions {
  if (!findSession(sessions, key)) return [...sessions, { key, ...change }]
  return sessions.map(session => (session.key === key ? { ...session, ...change } : session))
}

export function withoutKeys<T>(map: Record<string, T>, keys: readonly string[]): Record<string, T> {
  if (!keys.some(key => key in map)) return map
  return Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)))
}

/** Returns the fields that list sessions, without some of them. */
export function withoutSessions(state: ChatState, keys: readonly string[]) {
  return {
    sessions: state.sessions.filter(({ key }) => !keys.includes(key)),
    sessionLabels: withoutKeys(state.sessionLabels, keys),
    sessionLastActivity: withoutKeys(state.sessionLastActivity, keys),
    sessionUserActivity: withoutKeys(state.sessionUserActivity, keys),
  }
}
