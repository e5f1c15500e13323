import { agentIdFromSessionKey } from "../../../common/session-keys.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { requireSuccess } from "../../core/stores/require-success.ts"
import { getChat, setChat } from "../chat-store.ts"
import { withoutRunsOf } from "../runs/run-fields.ts"
import { forgetSessionsElsewhere } from "../session-hooks.ts"
import { initialTurn } from "../turn/turn-fields.ts"
import type { ChatState } from "../types.ts"
import { findSession, newChatEntry, withoutSessions } from "./chat-list-entries.ts"
import { deleteSessionData, dropSessionCaches } from "./delete-session-data.ts"
import { loadOpenedSession } from "./load-open-session.ts"
import { newSessionKey } from "./new-session.ts"
import {
  deletingSessions,
  deletionOperations,
  nextOperation,
  operationNumbers,
  unlistedSessions,
} from "./session-tracking.ts"
import { reportHistoryFailure } from "./switch-session.ts"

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

/**
 * Deletes a chat, and removes it from the list even if the host can't delete it. The next list then contains it again,
 * and its unanswered messages are still there. The list stays as it is if the account has changed meanwhile, or the
 * user has written in the chat.
 */
export async function deleteSession(key: string): Promise<{ error?: string }> {
  const operation = nextOperation()
  deletionOperations.set(key, operation)
  const response = await deleteOnHost(key, "deleteSession")
  if (operation < operationNumbers.lastAccountChange || deletionOperations.get(key) !== operation)
    return response
  if (response.error) {
    deletionOperations.delete(key)
    dropSessionCaches(key)
  } else {
    // Lists that were requested before now may still contain the chat.
    deletionOperations.set(key, nextOperation())
    deleteDataOf([key])
  }
  if (removeFromList([key]).needsLoad) loadOpenedSession().catch(reportHistoryFailure)
  return response
}

/**
 * Deletes several chats. Unlike `deleteSession`, keeps those in the list that the host can't delete, since the caller
 * tells the user how many are left.
 */
export async function deleteSessions(
  keys: string[],
): Promise<{ deletedKeys: string[]; failedKeys: string[] }> {
  const { lastAccountChange } = operationNumbers
  const isSameAccount = () => operationNumbers.lastAccountChange === lastAccountChange
  const deletedKeys: string[] = []
  const failedKeys: string[] = []
  for (const key of new Set(keys.filter(Boolean))) {
    const isDeleted = isSameAccount() && !(await deleteOnHost(key, "deleteSessions")).error
    if (isDeleted && isSameAccount()) deletedKeys.push(key)
    else failedKeys.push(key)
  }
  if (!deletedKeys.length || !isSameAccount()) return { deletedKeys, failedKeys }
  const operation = nextOperation()
  for (const key of deletedKeys) deletionOperations.set(key, operation)
  deleteDataOf(deletedKeys)
  if (removeFromList(deletedKeys).needsLoad) await loadOpenedSession()
  return { deletedKeys, failedKeys }
}

/** Removes the chats of a deleted agent from the list, and what is stored about them. The host has ended their runs. */
export function removeAgentSessions(agentId: string): void {
  const { sessions, currentSessionKey } = getChat()
  const keys = new Set([currentSessionKey, ...sessions.map(({ key }) => key)])
  const own = [...keys].filter(key => agentIdFromSessionKey(key).toLowerCase() === agentId.toLowerCase())
  const operation = nextOperation()
  for (const key of own) deletionOperations.set(key, operation)
  deleteDataOf(own)
  // A new chat with the deleted agent would recreate the agent.
  if (removeFromList(own, "main").needsLoad) loadOpenedSession().catch(reportHistoryFailure)
}

function deleteDataOf(keys: readonly string[]): void {
  for (const key of keys) deleteSessionData(key)
  forgetSessionsElsewhere(keys)
}

/**
 * Removes the sessions from the list. If the open one is among them, opens the first remaining one, which then has to
 * be loaded, or else a new one with `agent`.
 */
function removeFromList(keys: readonly string[], agent?: string): { needsLoad: boolean } {
  const state = getChat()
  const remaining = { ...withoutSessions(state, keys), ...withoutRunsOf(state, keys) }
  const isOpen = keys.includes(state.currentSessionKey)
  setChat(isOpen ? { ...remaining, ...openFirst(remaining.sessions, agent) } : remaining)
  return { needsLoad: isOpen && remaining.sessions.length > 0 }
}

/** Returns the fields that open the first session, or a new one if there is none. */
function openFirst(sessions: ChatState["sessions"], agent?: string): Partial<ChatState> {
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
