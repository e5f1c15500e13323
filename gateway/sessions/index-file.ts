import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { statePath } from "../core/paths.ts"
import { updateSummary } from "./deferred-summaries.ts"
import { editIndex, entryIn, type Index, loadIndex } from "./index-cache.ts"
import { parseSessionKey } from "./session-key.ts"
import type { Summary } from "./summary.ts"

/** A session's entry in the index. Fields of other writers are kept. */
export type SessionEntry = {
  sessionId: string
  sessionFile: string
  updatedAt: number
  label?: string
  /** "provider/model", for this session only. */
  modelOverride?: string
  /** The first user message and the latest message, so that the list needs no transcripts. */
  derivedTitle?: string
  lastMessagePreview?: string
  /** Set if the session has only settings: it has no messages and was never opened. */
  unlisted?: true
  [field: string]: unknown
}

export const sessionsDir = (agentId: string) => statePath("agents", agentId, "sessions")

const indexPath = (agentId: string) => join(sessionsDir(agentId), "sessions.json")
const indexOf = (sessionKey: string) => indexPath(parseSessionKey(sessionKey).agentId)

/** Returns the entries of an agent's sessions by key, or {} if there are none. */
export const readIndex = (agentId: string): Readonly<Index> => loadIndex(indexPath(agentId)).index

export const readEntry = (sessionKey: string): Readonly<SessionEntry> | undefined =>
  entryIn(loadIndex(indexOf(sessionKey)).index, sessionKey)

/** Replaces an entry with the result of `change`, unless that is undefined. Returns the new entry. */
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
 * Sets fields of an existing entry, and removes those that are undefined. Returns false, and writes nothing, if the
 * entry is missing: the user has deleted the chat.
 */
export const changeEntry = (sessionKey: string, fields: Partial<SessionEntry>): boolean =>
  Boolean(editEntry(sessionKey, entry => entry && { ...entry, ...fields }))

/** Updates the fields that can be rebuilt from the transcript, so the file can follow later. */
export const changeSummary = (sessionKey: string, summary: Summary) =>
  updateSummary(indexOf(sessionKey), sessionKey, summary)

/** Returns a session's entry. Creates it if it is missing, and adds an unlisted one to the list. */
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
