/** What is stored about sessions outside of the store's fields. */

export const createdAt = new Map<string, number>()
/** Sessions that the gateway hasn't listed since they were created here or last written in. */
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

/**
 * Numbers all deletions, loads and changes of the account, to recognise stale responses. `accountSince` is the number
 * of the last change of the account.
 */
export const operations = { last: 0, accountSince: 0 }
export const nextOperation = () => ++operations.last
