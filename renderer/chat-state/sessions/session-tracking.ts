/** Milliseconds since 1970. When chats were created on this page, by session key. */
export const createdAt = new Map<string, number>()
/** Sessions that the gateway hasn't listed since they were created here or last written in. */
export const unlistedSessions = new Set<string>()
/**
 * The numbers of the operations that deleted sessions, by session key. Lists that were requested before still contain
 * the session.
 */
export const deletionOperations = new Map<string, number>()

/** Sessions that the host is deleting. */
export const deletingSessions = new Set<string>()

/**
 * Whether a session was deleted, so that late events about it are ignored. The session is back once the gateway lists
 * it again, or the user writes in it.
 */
export const isSessionRemoved = (key: string): boolean => deletionOperations.has(key)

/**
 * Numbers all deletions, loads and changes of the account, to recognise stale responses. `last` is the latest number,
 * and `lastAccountChange` that of the latest change of the account.
 */
export const operationNumbers = { last: 0, lastAccountChange: 0 }
export const nextOperation = () => ++operationNumbers.last
