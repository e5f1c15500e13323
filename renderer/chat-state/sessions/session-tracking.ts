/** What is stored about sessions outside of the store's fields. */

export const createdAt = new Map<string, number>()
/** Sessions created in this window that haven't been in any list of the gateway yet. */
export const unlistedSessions = new Set<string>()
/** The operation that deleted a session. Lists that were requested earlier still contain it. */
export const deletions = new Map<string, number>()

/** Sessions that the host is deleting. */
export const deletingSessions = new Set<string>()

/**
 * Whether a session was deleted, so that late events about it are ignored. The session is back once the gateway lists
 * it again, or the user writes in it.
 */
export const isSessionRemoved = (key: string): boolean => deletions.has(key)

/** Numbers all deletions, loads and changes of the account, to recognise stale responses. */
export const operations = { last: 0, accountSince: 0 }
export const nextOperation = () => ++operations.last
