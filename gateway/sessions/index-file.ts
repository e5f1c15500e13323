import { randomUUID } from "node:crypto"
import { rmSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { readText } from "../config/edit-file.ts"
import { log } from "../config/log.ts"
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
type Notes = Record<string, Partial<SessionEntry>>

const notesMayWaitMs = 1000

export const sessionsDir = (agentId: string) => statePath("agents", agentId, "sessions")

const indexPath = (agentId: string) => join(sessionsDir(agentId), "sessions.json")

/** What the last readings found. A question asks for its chat some twenty times, and the list has megabytes. */
const known = new Map<string, { stamp: string; text: string; index: Index }>()

/** Another one after each writing; empty when there is no file. */
function stampOf(path: string): string {
  const found = statSync(path, { bigint: true, throwIfNoEntry: false })
  return found ? [found.ino, found.size, found.mtimeNs, found.ctimeNs].join() : ""
}

/** What `noteEntry` was told and the index on disk doesn't have yet, by its path. */
const waiting = new Map<string, Notes>()

const notesPath = (path: string) => `${path}.notes`

/** Those of a gateway that was killed are written by the next one. */
function notesFor(path: string): Notes {
  const notes = waiting.get(path)
  if (notes) return notes
  let found: Notes = {}
  try {
    found = parseObject(readText(notesPath(path)) ?? "{}") as Notes
  } catch {
    // Cut short by the kill.
  }
  waiting.set(path, found)
  if (Object.keys(found).length) writeSoon(path)
  return found
}

function dropNotes(path: string) {
  waiting.set(path, {})
  rmSync(notesPath(path), { force: true })
}

const soonWritten = new Set<string>()

function writeSoon(path: string) {
  if (soonWritten.has(path)) return
  soonWritten.add(path)
  setTimeout(writeNotes, notesMayWaitMs, path).unref()
}

/** Whichever change is written takes all notes along, and drops them. */
function writeNotes(path: string) {
  soonWritten.delete(path)
  try {
    // The chats of all can have been deleted.
    if (!Object.keys(notesFor(path)).some(key => changeEntry(key, {}))) dropNotes(path)
  } catch (error) {
    log.error(`The list of chats could not be brought up to date: ${(error as Error).message}`)
  }
}

process.on("exit", () => soonWritten.forEach(writeNotes))

function withNotes(index: Index, notes: Notes): Index {
  for (const [key, fields] of Object.entries(notes)) {
    const entry = entryIn(index, key)
    if (entry && !(entry.updatedAt > fields.updatedAt!)) index[key] = { ...entry, ...fields }
  }
  return index
}

/** The index with the text that it was read from; no text when the agent has none yet. */
function load(agentId: string): { text?: string; index: Index } {
  const path = indexPath(agentId)
  // A writer that overwrites the file in place leaves it cut short for a moment.
  for (let attempt = 1; ; attempt++) {
    const stamp = stampOf(path)
    const last = known.get(path)
    if (stamp && last?.stamp === stamp) return last
    const text = readText(path)
    if (text === undefined) return { index: {} }
    // This program's own writing.
    if (last?.text === text) return Object.assign(last, { stamp })
    try {
      const read = { stamp, text, index: withNotes(parseObject(text) as Index, notesFor(path)) }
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
      known.set(path, { stamp: "", text, index: changed })
      dropNotes(path)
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

/**
 * Like `changeEntry`, for what only repeats the transcript: everybody is told at once, and the list, which is long
 * after some years, is written a second later. Until then a few words beside it outlive a kill.
 */
export function noteEntry(sessionKey: string, fields: Partial<SessionEntry> & { updatedAt: number }) {
  const { agentId } = parseSessionKey(sessionKey)
  const path = indexPath(agentId)
  const { index } = load(agentId)
  const entry = entryIn(index, sessionKey)
  if (!entry) return
  const notes = notesFor(path)
  notes[sessionKey] = { ...notes[sessionKey], ...fields }
  index[sessionKey] = { ...entry, ...fields }
  writeSoon(path)
  writeFileSync(notesPath(path), JSON.stringify(notes), { mode: 0o600 })
}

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
