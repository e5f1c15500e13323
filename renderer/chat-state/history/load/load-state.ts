import { gatewayInstance } from "../../../core/gateway-state.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { getChat } from "../../chat-store.ts"
import { deletionOperations, operationNumbers } from "../../sessions/session-tracking.ts"

/** What is known about the loads of each chat, by session key. Removed with the chat. */
export const loadMemory = {
  running: new Map<string, Promise<void>>(),
  endedAt: new Map<string, number>(),
  /** Chats whose next load must send a new request, even if another load is pending or has just ended. */
  forced: new Set<string>(),
  /** The number of the newest load whose response was shown. See `nextOperation`. */
  applied: new Map<string, number>(),
  /** The connection to the gateway on which the chat was last loaded. */
  connections: new Map<string, string>(),
  /** The number of messages requested by `loadMoreHistory`. Fewer are shown, since tool results are hidden. */
  requestedCounts: new Map<string, number>(),
  /** Counts the changes to a chat by events and by the user. A history that was requested before a change lacks it. */
  liveChanges: new Map<string, number>(),
}

const { applied, connections, liveChanges } = loadMemory

/**
 * Whether a load's response isn't stale: its chat is open, and since the request no newer response was shown, and
 * neither the chat was deleted nor the account changed.
 */
export const isCurrentLoad = (key: string, operation: number): boolean =>
  getChat().currentSessionKey === key &&
  operation >=
    Math.max(operationNumbers.lastAccountChange, deletionOperations.get(key) ?? 0, applied.get(key) ?? 0)

/** Returns false if a load's response is stale. Otherwise, responses to earlier loads are stale from then on. */
export function claimHistoryOperation(key: string, operation: number): boolean {
  if (!isCurrentLoad(key, operation)) return false
  applied.set(key, operation)
  return true
}

const connection = () => gatewayInstance(useGatewayStore.getState().status)
export const wasLoaded = (key: string): boolean => connections.get(key) === connection()
export const noteLoaded = (key: string): void => void connections.set(key, connection())

export const noteLiveChange = (key: string): void =>
  void liveChanges.set(key, (liveChanges.get(key) ?? 0) + 1)
