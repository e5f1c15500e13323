import type { ChatSessionSummary } from "../types.ts"

interface KnownSessions {
  known: readonly ChatSessionSummary[]
  /** Sessions that the gateway hasn't listed since they were created here or last written in. */
  unlisted: ReadonlySet<string>
}

/**
 * Merges the gateway's list with what only this window knows. Unchanged entries stay the same objects, so that a reload
 * re-renders nothing.
 */
export function mergeSessions(
  listed: readonly ChatSessionSummary[],
  { known, unlisted }: KnownSessions,
): ChatSessionSummary[] {
  const knownByKey = new Map(known.map(session => [session.key, session]))
  const merged = listed.map(session => {
    const before = knownByKey.get(session.key)
    const workspacePath = session.workspacePath ?? before?.workspacePath
    // The gateway may list a chat before its first prompt arrives. Once it has a message, it isn't new any more.
    const isNew = before?.createdLocally && !session.lastMessagePreview
    const entry = {
      ...session,
      ...(workspacePath && { workspacePath }),
      ...(isNew && { createdLocally: true }),
    }
    return before && isSame(before, entry) ? before : entry
  })
  const keys = new Set(listed.map(({ key }) => key))
  const local = known.filter(
    ({ key, createdLocally }) => !keys.has(key) && (createdLocally || unlisted.has(key)),
  )
  return [...merged, ...local]
}

function isSame(one: ChatSessionSummary, other: ChatSessionSummary): boolean {
  const fields = Object.keys({ ...one, ...other }) as (keyof ChatSessionSummary)[]
  return fields.every(field => one[field] === other[field])
}
