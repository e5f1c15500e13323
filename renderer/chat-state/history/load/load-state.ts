import { gatewayInstance } from "../../../core/gateway-state.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { deletions, operations } from "../../sessions/session-tracking.ts"
import { getChat } from "../../state.ts"

/** What is remembered of the loads of each chat, until the chat is deleted. */
export const loadMemory = {
  running: new Map<string, Promise<void>>(),
  endedAt: new Map<string, number>(),
  /** The next load asks anew, even when one is under way or has just ended. */
  forced: new Set<string>(),
  /** The newest load whose answer was shown. */
  applied: new Map<string, number>(),
  /** The connection to the gateway on which the chat was last loaded. */
  connections: new Map<string, string>(),
  /** How many messages were asked for. Those that tools answered are among them, and don't show. */
  olderAsked: new Map<string, number>(),
  /** Counts the messages that events have added: a history asked for before doesn't have them. */
  liveChanges: new Map<string, number>(),
}

const { applied, connections, liveChanges } = loadMemory

/** An older answer never comes after a newer one, and none after its chat was left or deleted. */
export const isWanted = (key: string, operation: number): boolean =>
  getChat().currentSessionKey === key &&
  operation >= Math.max(operations.accountSince, deletions.get(key) ?? 0, applied.get(key) ?? 0)

export function claimHistoryOperation(key: string, operation: number): boolean {
  if (!isWanted(key, operation)) return false
  applied.set(key, operation)
  return true
}

const connection = () => gatewayInstance(useGatewayStore.getState().status)
export const wasLoaded = (key: string): boolean => connections.get(key) === connection()
export const noteLoaded = (key: string): void => void connections.set(key, connection())

export const noteLiveChange = (key: string): void =>
  void liveChanges.set(key, (liveChanges.get(key) ?? 0) + 1)
