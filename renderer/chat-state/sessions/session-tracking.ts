/** What the store keeps of the sessions beside the fields that the page shows. */

export const createdAt = new Map<string, number>()
/** Begun in this window, and not yet in any list of the gateway. */
export const unlistedSessions = new Set<string>()
/** The operation that deleted a session: lists asked for earlier still hold it. */
export const deletions = new Map<string, number>()

/** The host is at it. */
export const deletingSessions = new Set<string>()

/** What still comes of it counts no more. A chat that the gateway lists again, or that is written in, is back. */
export const isSessionRemoved = (key: string): boolean => deletions.has(key)

/** Counts what may overtake each other: deletions, lists and the changes of the account. */
export const operations = { last: 0, accountSince: 0 }
export const nextOperation = () => ++operations.last
