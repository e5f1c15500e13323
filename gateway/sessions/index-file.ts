import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { readText } from "../config/edit-file.ts"
import { parseObject } from "../config/parse.ts"
import { statePath } from "../config/paths.ts"
import { writeFileAtomic } from "../config/write-file.ts"
import { salvageIndex } from "./salvage.ts"
import { parseSessionKey } from "./session-key.ts"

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

type Index = Record<string, SessionEntry>

export const sessionsDir = (agentId: string) => statePath("agents", agentId, "sessions")

const indexPath = (agentId: string) => join(sessionsDir(agentId), "sessions.json")

/** The texts of the last reading and what they hold: most readings find the same text again. */
const known = new Map<string, { text: string; index: Index }>()

/** The index with the text that it was read from; no text when the agent has none yet. */
function load(agentId: string): { text?: string; index: Index } {
  const path = indexPath(agentId)
  // A writer that overwrites the file in place leaves it cut short for a moment.
  for (let attempt = 1; ; attempt++) {
    const text = readText(path)
    if (text === undefined) return { index: {} }
    const last = known.get(path)
    if (last?.text === text) return last
    try {
      const read = { text, index: parseObject(text) as Index }
      known.set(path, read)
      return read
    } catch {
      if (attempt % 10 === 0) salvageIndex(path)
      else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
    }
  }
}

/** Every session of an agent by its key; {} when it has none yet. */
export const readIndex = (agentId: string): Readonly<Index> => load(agentId).index

export const readEntry = (sessionKey: string): Readonly<SessionEntry> | undefined =>
  entryIn(readIndex(parseSessionKey(sessionKey).agentId), sessionKey)

/** What leads to no transcript is none. */
function entryIn(index: Readonly<Index>, sessionKey: string): SessionEntry | undefined {
  const entry = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  return typeof entry?.sessionId === "string" ? entry : undefined
}

/**
 * Puts what `change` makes of an entry in its place; nothing when it answers nothing. The application edits the
 * same file without a lock, so its text is compared right before it is replaced, and the change is made anew.
 */
function editEntry(
  sessionKey: string,
  change: (entry?: SessionEntry) => SessionEntry | undefined,
): SessionEntry | undefined {
  const { agentId } = parseSessionKey(sessionKey)
  const path = indexPath(agentId)
  for (;;) {
    const { text: before, index } = load(agentId)
    const entry = change(entryIn(index, sessionKey))
    if (!entry) return undefined
    const changed = { ...index, [sessionKey]: entry }
    const text = JSON.stringify(changed, null, 2)
    if (writeFileAtomic(path, text, () => readText(path) === before)) {
      known.set(path, { text, index: changed })
      return entry
    }
  }
}

/**
 * Sets fields of an existing entry; `undefined` removes one. Answers false, and writes nothing, when the
 * entry is gone: the user deleted the chat.
 */
export const changeEntry = (sessionKey: string, fields: Partial<SessionEntry>): boolean =>
  Boolean(editEntry(sessionKey, entry => entry && { ...entry, ...fields }))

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
