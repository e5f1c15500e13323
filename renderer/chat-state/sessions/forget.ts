import { loadMemory } from "../history/load/load-state.ts"
import { snapshots } from "../history/snapshots.ts"
import { backgroundRuns } from "../turn/background.ts"
import { cancelDeferredFailure } from "../turn/events/fail-turn.ts"
import { deliveries } from "../turn/send/deliveries.ts"
import { outboxMessagesOf, removeFromOutbox } from "../turn/send/message-outbox.ts"
import { createdAt, deletions, nextOperation, operations, unlistedSessions } from "./session-tracking.ts"

/** Returns all that is stored by session outside of the store's fields. */
const sessionCaches = () => [
  ...Object.values(loadMemory),
  ...[snapshots, backgroundRuns, deliveries, createdAt, unlistedSessions],
]

export function forgetSession(key: string): void {
  for (const one of sessionCaches()) one.delete(key)
  for (const { message } of outboxMessagesOf(key)) removeFromOutbox(message.id)
}

export function forgetAllSessions(): void {
  for (const one of [...sessionCaches(), deletions]) one.clear()
  cancelDeferredFailure()
  operations.accountSince = nextOperation()
}
