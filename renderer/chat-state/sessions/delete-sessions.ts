import { agentIdFromSessionKey } from "../../../common/session-keys.ts"
import { forgetPromptsOf } from "../../acp/session/kept-prompts.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { succeeded } from "../../core/stores/succeeded.ts"
import { loadHistory } from "../history-loaders.ts"
import { getChat, idleRunState, setChat } from "../state.ts"
import type { ChatState } from "../types.ts"
import { findSession, newChatEntry, withoutSessions } from "./entries.ts"
import { deletions, forgetSession, nextOperation, operations } from "./memory.ts"
import { newSessionKey } from "./new-session.ts"
import { reportHistoryFailure } from "./switch.ts"
import { forgetTitleState } from "./title-requests.ts"

/** Answers what the host said when the chat is still on disk. */
async function deleteOnHost(key: string, caller: string): Promise<{ error?: string }> {
  // Its agent would work on, for nobody.
  hostApi.gateway.rpc("chat.abort", { sessionKey: key }).catch(() => {})
  try {
    succeeded(await hostApi.sessions.delete(key), "Failed to delete session")
    return {}
  } catch (error) {
    // A chat in which nothing was ever sent has no file to delete.
    if (findSession(getChat().sessions, key)?.createdLocally) return {}
    console.warn(`[${caller}] The host could not delete ${key}:`, error)
    return { error: errorMessage(error) }
  }
}

/** The chat leaves the list in any case. One that is still on disk may come back with the next list. */
export async function deleteSession(key: string): Promise<{ error?: string }> {
  const operation = nextOperation()
  deletions.set(key, operation)
  const answer = await deleteOnHost(key, "deleteSession")
  if (operation < operations.accountSince || deletions.get(key) !== operation) return answer
  if (answer.error) deletions.delete(key)
  else deletions.set(key, nextOperation())
  forget([key])
  if (showRemaining([key])) loadHistory().catch(reportHistoryFailure)
  return answer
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
  if (showRemaining(deletedKeys)) await loadHistory()
  return { deletedKeys, failedKeys }
}

function forget(keys: readonly string[]): void {
  for (const key of keys) {
    forgetSession(key)
    forgetTitleState(key)
    forgetPromptsOf(key)
  }
}

/** Takes the sessions out of the list. True when the shown one was among them and another is shown now. */
function showRemaining(keys: readonly string[]): boolean {
  const state = getChat()
  const remaining = withoutSessions(state, keys)
  const isShown = keys.includes(state.currentSessionKey)
  setChat(isShown ? { ...remaining, ...firstOf(remaining.sessions) } : remaining)
  return isShown && remaining.sessions.length > 0
}

function firstOf(sessions: ChatState["sessions"]): Partial<ChatState> {
  const key = sessions[0]?.key ?? newSessionKey()
  return {
    ...(!sessions.length && { sessions: [newChatEntry(key)] }),
    currentSessionKey: key,
    currentAgentId: agentIdFromSessionKey(key),
    messages: [],
    loading: false,
    loadingMoreHistory: false,
    ...idleRunState,
    error: null,
    runError: null,
  }
}
