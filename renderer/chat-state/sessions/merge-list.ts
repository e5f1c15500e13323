import type { ChatSessionSummary } from "../types.ts"

interface KnownSessions {
  known: readonly ChatSessionSummary[]
  /** Sessions begun here that no list has held yet. */
  unlisted: ReadonlySet<string>
}

/**
 * The gateway's list, with what only this window knows. Entries that stay the same stay the same object, so that a
 * reload draws nothing anew.
 */
export function mergeSessions(
  listed: readonly ChatSessionSummary[],
  { known, unlisted }: KnownSessions,
): ChatSessionSummary[] {
  const knownByKey = new Map(known.map(session => [session.key, session]))
  const merged = listed.map(session => {
    const before = knownByKey.get(session.key)
    const workspacePath = session.workspacePath ?? before?.workspacePath
    // The gateway may list a chat while its first prompt is still on the way. Written in, it is no new one.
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
