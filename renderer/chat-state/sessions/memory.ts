import type { ChatMessage, RunState } from "../types.ts"

/** What the store keeps of the sessions beside the fields that the page shows. */

export interface SessionSnapshot {
  messages: ChatMessage[]
  thinkingLevel: string | null
}

/** Sessions that were left, as they were then. */
export const snapshots = new Map<string, SessionSnapshot>()
/** The turns in progress of sessions that aren't shown. */
export const backgroundRuns = new Map<string, RunState>()
export const createdAt = new Map<string, number>()
/** Begun in this window, and not yet in any list of the gateway. */
export const unlistedSessions = new Set<string>()
/** The operation that deleted a session: lists asked for earlier still hold it. */
export const deletions = new Map<string, number>()

/** Counts what may overtake each other: deletions, lists and the changes of the account. */
export const operations = { last: 0, accountSince: 0 }
export const nextOperation = () => ++operations.last

export function forgetSession(key: string): void {
  for (const kept of [snapshots, backgroundRuns, createdAt, unlistedSessions]) kept.delete(key)
}

export function forgetAllSessions(): void {
  for (const kept of [snapshots, backgroundRuns, createdAt, unlistedSessions, deletions]) kept.clear()
  operations.accountSince = nextOperation()
}
