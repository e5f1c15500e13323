import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { statePath } from "../core/paths.ts"
import { summarise } from "./deferred-summaries.ts"
import { editIndex, entryIn, type Index, loadIndex } from "./index-cache.ts"
import { parseSessionKey } from "./session-key.ts"
import type { Summary } from "./summary.ts"

/** What is kept of a session beside its transcript. Fields of other writers are carried along unchanged. */
export type SessionEntry = {
  sessionId: string
  sessionFile: string
  updatedAt: number
  label?: string
  /** "provider/model", chosen for this session alone. */
  modelOverride?: string
  /** The first user text and the latest text, kept here so that the list reads no transcript. */
  derivedTitle?: string
  lastMessagePreview?: string
  /** Has no messages and was not opened: only something was set for it. */
  unlisted?: true
  [field: string]: unknown
}

export const sessionsDir = (agentId: string) => statePath("agents", agentId, "sessions")

const indexPath = (agentId: string) => join(sessionsDir(agentId), "sessions.json")
const indexOf = (sessionKey: string) => indexPath(parseSessionKey(sessionKey).agentId)

/** Every session of an agent by its key; {} when it has none yet. */
export const readIndex = (agentId: string): Readonly<Index> => loadIndex(indexPath(agentId)).index

export const readEntry = (sessionKey: string): Readonly<SessionEntry> | undefined =>
  entryIn(loadIndex(indexOf(sessionKey)).index, sessionKey)

/** Puts what `change` makes of an entry in its place; nothing when it answers nothing. */
function editEntry(
  sessionKey: string,
  change: (entry?: SessionEntry) => SessionEntry | undefined,
): SessionEntry | undefined {
  let entry: SessionEntry | undefined
  editIndex(indexOf(sessionKey), index => {
    entry = change(entryIn(index, sessionKey))
    return entry && { ...index, [sessionKey]: entry }
  })
  return entry
}

/**
 * Sets fields of an existing entry; `undefined` removes one. Answers false, and writes nothing, when the
 * entry is gone: the user deleted the chat.
 */
export const changeEntry = (sessionKey: string, fields: Partial<SessionEntry>): boolean =>
  Boolean(editEntry(sessionKey, entry => entry && { ...entry, ...fields }))

/** For what only repeats the transcript. */
export const changeSummary = (sessionKey: string, summary: Summary) =>
  summarise(indexOf(sessionKey), sessionKey, summary)

/** The entry of a session, made new when there is none, and shown in the list from now on. */
export function ensureEntry(sessionKey: string, fields: Partial<SessionEntry> = {}): SessionEntry {
  const found = readEntry(sessionKey)
  if (found && !found.unlisted) return found
  return editEntry(sessionKey, entry => {
    const sessionId = entry?.sessionId ?? randomUUID()
    return {
      sessionFile: `${sessionId}.jsonl`,
      ...entry,
      sessionId,
      updatedAt: Date.now(),
      unlisted: undefined,
      ...fields,
    }
  })!
}
