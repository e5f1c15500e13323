import { agentIdFromSessionKey, isAgentSessionKey } from "../../../common/session-keys.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { getChat, setChat } from "../chat-store.ts"
import { endTurnOfIdleSession } from "../turn/missed-end.ts"
import type { ChatSessionSummary, ChatState } from "../types.ts"
import { findSession, newChatEntry } from "./chat-list-entries.ts"
import { pickFallbackSessionKey } from "./fallback-session.ts"
import { loadOpenedSession } from "./load-open-session.ts"
import { mergeSessions } from "./merge-list.ts"
import { keysByShortName, readChatList } from "./read-chat-list.ts"
import { defaultSessionKey } from "./session-fields.ts"
import {
  deletingSessions,
  deletionOperations,
  nextOperation,
  operationNumbers,
  unlistedSessions,
} from "./session-tracking.ts"
import { showSession } from "./switch-session.ts"
import { resolveTitles, seedSessionLabels } from "./titles.ts"
import { classifyHeartbeatOnlySessions } from "./transcript-summaries.ts"
import { unansweredChats } from "./unanswered-chats.ts"

const throttleMs = 1200

let pendingLoad: Promise<void> | null = null
let lastReadAt = 0
let trailingLoad: ReturnType<typeof setTimeout> | undefined

/** Loads the list of chats. Unless forced, does so later if the list was loaded just before. */
export function loadSessions(force = false): Promise<void> {
  if (pendingLoad || (!force && Date.now() - lastReadAt < throttleMs)) {
    // The caller may know of a chat that is newer than the current list, so the list is loaded again later.
    trailingLoad ??= setTimeout(() => {
      trailingLoad = undefined
      loadSessions()
    }, throttleMs)
    return pendingLoad ?? Promise.resolve()
  }
  const load = readSessions()
    .catch(error => console.error("Failed to load sessions:", error))
    .finally(() => {
      if (pendingLoad === load) pendingLoad = null
    })
  pendingLoad = load
  return load
}

/** Makes the next call request a new list, even if a request is pending. */
export function resetListRequests(): void {
  pendingLoad = null
  lastReadAt = 0
  clearTimeout(trailingLoad)
  trailingLoad = undefined
}

async function readSessions(): Promise<void> {
  const operation = nextOperation()
  const response = await hostApi.gateway.rpc("sessions.list", {
    includeDerivedTitles: true,
    includeLastMessage: true,
  })
  const records = readChatList(response)
  const heartbeats = await classifyHeartbeatOnlySessions(records)
  const unanswered = await unansweredChats()
  if (operation < operationNumbers.lastAccountChange) return
  // Only a list that was read delays the next request: the gateway may become ready a moment after a failure.
  lastReadAt = Date.now()
  const isGone = (key: string) => heartbeats.has(key) || (deletionOperations.get(key) ?? 0) > operation
  const before = getChat().currentSessionKey
  const listed = records.filter(({ key }) => !isGone(key))
  // Until the host has deleted a chat, the gateway still lists it.
  for (const { key } of listed) if (!deletingSessions.has(key)) deletionOperations.delete(key)
  applyList(listed, unanswered, heartbeats)
  endTurnOfIdleSession()
  // Unanswered messages can serve as titles, since the gateway may have ended before it gave the chat one.
  seedSessionLabels([...unanswered, ...getChat().sessions])
  resolveTitles().catch(error => console.error("Failed to find titles for the chats:", error))
  if (getChat().currentSessionKey !== before) await loadOpenedSession()
}

function applyList(
  listed: ChatSessionSummary[],
  unanswered: ChatSessionSummary[],
  heartbeats: ReadonlySet<string>,
): void {
  const state = getChat()
  const unknown = unanswered.filter(({ key }) => !findSession(state.sessions, key))
  for (const { key } of unknown) unlistedSessions.add(key)
  const known = [...state.sessions, ...unknown]
  const merged = mergeSessions(listed, { known, unlisted: unlistedSessions })
  for (const { key } of listed) unlistedSessions.delete(key)
  const key = chooseSession(state, merged, heartbeats)
  const sessions = findSession(merged, key)
    ? merged
    : [...merged, findSession(state.sessions, key) ?? newChatEntry(key)]
  if (key !== state.currentSessionKey) showSession(key)
  setChat({
    sessions,
    sessionsListed: true,
    currentSessionKey: key,
    currentAgentId: agentIdFromSessionKey(key),
    sessionLastActivity: withActivity(getChat().sessionLastActivity, listed),
  })
}

function chooseSession(
  { currentSessionKey, sessions, sessionsListed }: ChatState,
  merged: ChatSessionSummary[],
  heartbeats: ReadonlySet<string>,
): string {
  const alias = isAgentSessionKey(currentSessionKey)
    ? undefined
    : keysByShortName(merged).get(currentSessionKey)
  const key = heartbeats.has(currentSessionKey) ? defaultSessionKey : (alias ?? currentSessionKey)
  // A chat that was opened or created before the first list arrived has an entry, and stays open.
  const isFirstChoice = !sessionsListed && !findSession(sessions, currentSessionKey)
  const isListed = findSession(merged, key) !== undefined
  return (isFirstChoice || !isListed ? pickFallbackSessionKey(key, merged) : null) ?? key
}

function withActivity(activity: Record<string, number>, listed: readonly ChatSessionSummary[]) {
  const changed = listed.filter(
    ({ key, updatedAt }) => updatedAt !== undefined && activity[key] !== updatedAt,
  )
  if (!changed.length) return activity
  return { ...activity, ...Object.fromEntries(changed.map(({ key, updatedAt }) => [key, updatedAt!])) }
}
