import { loadMemory } from "../history/load/load-state.ts"
import { snapshots } from "../history/snapshots.ts"
import { backgroundTurns } from "../turn/background-turns.ts"
import { cancelDeferredFailure } from "../turn/events/fail-turn.ts"
import { deliveries } from "../turn/send/delivery-queue.ts"
import { outboxMessagesOf, removeFromOutbox } from "../turn/send/message-outbox.ts"
import {
  createdAt,
  deletionOperations,
  nextOperation,
  operationNumbers,
  unlistedSessions,
} from "./session-tracking.ts"
import { forgetTitleState } from "./title-requests.ts"

/** Returns all that is stored by session outside of the store's fields. */
const sessionCaches = () => [
  ...Object.values(loadMemory),
  snapshots,
  backgroundTurns,
  deliveries,
  createdAt,
  unlistedSessions,
]

/** Drops what is cached about a session. If it still exists, all of that is loaded again with it. */
export function dropSessionCaches(key: string): void {
  for (const one of sessionCaches()) one.delete(key)
  forgetTitleState(key)
}

/** To be called when a session no longer exists: also deletes its messages that weren't answered. */
export function deleteSessionData(key: string): void {
  dropSessionCaches(key)
  for (const { message } of outboxMessagesOf(key)) removeFromOutbox(message.id)
}

export function resetSessionTracking(): void {
  for (const one of [...sessionCaches(), deletionOperations]) one.clear()
  cancelDeferredFailure()
  operationNumbers.lastAccountChange = nextOperation()
}
