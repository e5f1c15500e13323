import { agentIdFromSessionKey, isMainSessionKey } from "../../../common/session-keys.ts"
import { getChat, setChat } from "../chat-store.ts"
import { historyPageSize } from "../history/load/load-rules.ts"
import { copyMessages, snapshots } from "../history/snapshots.ts"
import { isInUseElsewhere } from "../session-hooks.ts"
import { backgroundTurns } from "../turn/background-turns.ts"
import { initialTurn, runStateOf } from "../turn/turn-fields.ts"
import type { ChatSessionSummary, ChatState } from "../types.ts"
import { findSession, withEntry, withoutSessions } from "./chat-list-entries.ts"
import { loadOpenedSession } from "./load-open-session.ts"
import { createdAt } from "./session-tracking.ts"

/** Opens a session as the user left it. The caller has to load its history. */
export function showSession(key: string, entry: Partial<ChatSessionSummary> = {}): void {
  storeCurrentSession()
  const state = getChat()
  const left = state.currentSessionKey
  const remaining = isUnused(state, left) ? withoutSessions(state, [left]) : state
  const snapshot = snapshots.get(key)
  setChat({
    ...remaining,
    sessions: findSession(remaining.sessions, key)
      ? remaining.sessions
      : withEntry(remaining.sessions, key, entry),
    currentSessionKey: key,
    currentAgentId: agentIdFromSessionKey(key),
    messages: snapshot ? copyMessages(snapshot.messages) : [],
    loading: false,
    loadingMoreHistory: false,
    hasMoreHistory: (snapshot?.messages.length ?? 0) >= historyPageSize,
    thinkingLevel: snapshot?.thinkingLevel ?? state.thinkingLevel,
    ...initialTurn,
    ...backgroundTurns.get(key),
  })
}

export function switchSession(key: string): void {
  if (key === getChat().currentSessionKey) return
  showSession(key, { displayName: key })
  loadOpenedSession().catch(reportHistoryFailure)
}

export const reportHistoryFailure = (error: unknown) =>
  console.error("Failed to load a chat's history:", error)

/** Opens a session on the ACP chat page, which loads the transcript itself. */
export function selectAcpSession(key: string, workspacePath = ""): void {
  const path = workspacePath.trim()
  const { currentSessionKey, sessions } = getChat()
  const entry = findSession(sessions, key)
  if (key === currentSessionKey && entry && (!path || entry.workspacePath === path)) return
  storeCurrentSession()
  setChat({
    sessions: withEntry(sessions, key, {
      ...(path && { workspacePath: path }),
      ...(!entry && { createdLocally: true }),
    }),
    currentSessionKey: key,
    currentAgentId: agentIdFromSessionKey(key),
    messages: [],
    loading: false,
    loadingMoreHistory: false,
    hasMoreHistory: false,
    ...initialTurn,
    thinkingLevel: null,
  })
}

/** A new chat stays in the list for at least this time. */
const graceMs = 1500

/** Removes a chat from the list if it was created and never used. */
export function cleanupEmptySession(key = getChat().currentSessionKey): void {
  if (Date.now() - (createdAt.get(key) ?? 0) < graceMs || !isUnused(getChat(), key)) return
  createdAt.delete(key)
  setChat(state => withoutSessions(state, [key]))
}

function isUnused(state: ChatState, key: string): boolean {
  const isEmpty = key === state.currentSessionKey ? state.messages.length === 0 : !snapshots.has(key)
  const isKnown =
    key in state.sessionLastActivity || key in state.sessionUserActivity || key in state.sessionLabels
  return isEmpty && !isKnown && !isMainSessionKey(key) && !isInUseElsewhere(key)
}

function storeCurrentSession(): void {
  const state = getChat()
  const { currentSessionKey: key, messages, thinkingLevel } = state
  backgroundTurns.set(key, runStateOf(state))
  if (messages.length) snapshots.set(key, { messages: copyMessages(messages), thinkingLevel })
}
