import { agentIdFromSessionKey } from "../../../common/session-keys.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { requireSuccess } from "../../core/stores/require-success.ts"
import { withoutRunsOf } from "../runs/slice.ts"
import { forgetSessionsElsewhere } from "../session-hooks.ts"
import { getChat, setChat } from "../state.ts"
import { initialTurn } from "../turn/slice.ts"
import type { ChatState } from "../types.ts"
import { findSession, newChatEntry, withoutSessions } from "./entries.ts"
import { forgetSession } from "./forget.ts"
import { loadOpenedSession } from "./load-opened.ts"
import { newSessionKey } from "./new-session.ts"
import {
  deletingSessions,
  deletions,
  nextOperation,
  operations,
  unlistedSessions,
} from "./session-tracking.ts"
import { reportHistoryFailure } from "./switch.ts"
import { forgetTitleState } from "./title-requests.ts"

/** Returns the host's error if the chat is still on disk. */
async function deleteOnHost(key: string, caller: string): Promise<{ error?: string }> {
  // Otherwise, the agent would continue to work for nobody.
  hostApi.gateway.rpc("chat.abort", { sessionKey: key }).catch(() => {})
  deletingSessions.add(key)
  try {
    requireSuccess(await hostApi.sessions.delete(key), "Failed to delete session")
    return {}
  } catch (error) {
    const reason = errorMessage(error)
    // A chat from which nothing has reached the gateway has no file to delete.
    if (findSession(getChat().sessions, key)?.createdLocally) return {}
    if (unlistedSessions.has(key) && isFileMissing(reason)) return {}
    console.warn(`[${caller}] The host could not delete ${key}:`, error)
    return { error: reason }
  } finally {
    deletingSessions.delete(key)
  }
}

/** Whether the host has found no file of the chat, or no chats of its agent at all. */
const isFileMissing = (reason: string) => /^Cannot resolve file|ENOENT/.test(reason)

/** Removes the chat from the list in any case. If it is still on disk, the next list may contain it again. */
export async function deleteSession(key: string): Promise<{ error?: string }> {
  const operation = nextOperation()
  deletions.set(key, operation)
  const response = await deleteOnHost(key, "deleteSession")
  if (operation < operations.accountSince || deletions.get(key) !== operation) return response
  if (response.error) deletions.delete(key)
  else deletions.set(key, nextOperation())
  forget([key])
  if (showRemaining([key])) loadOpenedSession().catch(reportHistoryFailure)
  return response
}

export async function deleteSessions(
  keys: string[],
): Promise<{ deletedKeys: string[]; failedKeys: string[] }> {
  const { accountSince } = operations
  const isSameAccount = () => operations.accountSince === accountSince
  const deletedKeys: string[] = []
  const failedKeys: string[] = []
  for (const key of new Set(keys.filter(Boolean))) {
    const isDeleted = isSameAccount() && !(await deleteOnHost(key, "deleteSessions")).error
    if (isDeleted && isSameAccount()) deletedKeys.push(key)
    else failedKeys.push(key)
  }
  if (!deletedKeys.length || !isSameAccount()) return { deletedKeys, failedKeys }
  const operation = nextOperation()
  for (const key of deletedKeys) deletions.set(key, operation)
  forget(deletedKeys)
  if (showRemaining(deletedKeys)) await loadOpenedSession()
  return { deletedKeys, failedKeys }
}

/** To be called when an agent and its chats were deleted. The host has ended their runs. */
export function forgetAgent(agentId: string): void {
  const { sessions, currentSessionKey } = getChat()
  const keys = new Set([currentSessionKey, ...sessions.map(({ key }) => key)])
  const own = [...keys].filter(key => agentIdFromSessionKey(key).toLowerCase() === agentId.toLowerCase())
  const operation = nextOperation()
  for (const key of own) deletions.set(key, operation)
  forget(own)
  // A new chat with the deleted agent would recreate the agent.
  if (showRemaining(own, "main")) loadOpenedSession().catch(reportHistoryFailure)
}

function forget(keys: readonly string[]): void {
  for (const key of keys) {
    forgetSession(key)
    forgetTitleState(key)
  }
  forgetSessionsElsewhere(keys)
}

/**
 * Removes the sessions from the list. Returns true if one of them was open, and another existing one was opened
 * instead.
 */
function showRemaining(keys: readonly string[], agent?: string): boolean {
  const state = getChat()
  const remaining = { ...withoutSessions(state, keys), ...withoutRunsOf(state, keys) }
  const isShown = keys.includes(state.currentSessionKey)
  setChat(isShown ? { ...remaining, ...firstOf(remaining.sessions, agent) } : remaining)
  return isShown && remaining.sessions.length > 0
}

function firstOf(sessions: ChatState["sessions"], agent?: string): Partial<ChatState> {
  const key = sessions[0]?.key ?? newSessionKey(agent)
  return {
    ...(!sessions.length && { sessions: [newChatEntry(key)] }),
    currentSessionKey: key,
    currentAgentId: agentIdFromSessionKey(key),
    messages: [],
    loading: false,
    loadingMoreHistory: false,
    ...initialTurn,
  }
}
