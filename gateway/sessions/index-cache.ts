import { readdirSync, statSync } from "node:fs"
import { dirname } from "node:path"
import { parseObject } from "../config/parse-json.ts"
import { readTextIfExists } from "../core/files/edit-json-file.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import type { SessionEntry } from "./index-file.ts"
import { missedSummaries } from "./missed-summaries.ts"
import { repairIndex } from "./repair-index.ts"
import type { Summary } from "./summary.ts"

export type Index = Record<string, SessionEntry>

/** Cache of an index file: each prompt looks up its chat some twenty times, and the file has megabytes. */
type CachedIndex = {
  /** The file's version. Empty if the file has to be checked again. */
  version: string
  text?: string
  index: Index
  /** Summaries that `index` contains, but not yet the file. */
  unsaved: Record<string, Summary>
}

const cachedIndexes = new Map<string, CachedIndex>()

/** Returns the current content of an index file. */
export function loadIndex(path: string): CachedIndex {
  // Retries, since a writer that overwrites the file in place leaves it truncated or missing for a moment. Every tenth
  // attempt repairs it instead.
  for (let attempt = 1; ; attempt++) {
    const version = indexVersion(path)
    const last = cachedIndexes.get(path)
    if (version && last?.version === version) return last
    const text = readTextIfExists(path)
    // The gateway has written the file itself.
    if (text !== undefined && last?.text === text) return Object.assign(last, { version })
    const index = parse(text)
    if (index) {
      const unsaved = last?.unsaved ?? missedSummaries(path, index)
      for (const [key, summary] of Object.entries(unsaved)) addSummary(index, key, summary)
      const read = { version, text, index, unsaved }
      cachedIndexes.set(path, read)
      return read
    }
    if (text === undefined && !hasTranscripts(dirname(path))) return { version, index: {}, unsaved: {} }
    if (attempt % 10 === 0) repairIndex(path, last?.index)
    else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
  }
}

/** Returns a text that changes with each write, or "" if the file is missing. */
function indexVersion(path: string): string {
  const found = statSync(path, { bigint: true, throwIfNoEntry: false })
  return found ? [found.ino, found.size, found.mtimeNs, found.ctimeNs].join() : ""
}

function parse(text = ""): Index | undefined {
  try {
    return parseObject(text) as Index
  } catch {
    return undefined
  }
}

function hasTranscripts(folder: string): boolean {
  try {
    return readdirSync(folder).some(name => name.endsWith(".jsonl"))
  } catch {
    return false
  }
}

/**
 * Returns a session's entry. Undefined if it is missing or invalid: without a session id, it leads to no transcript.
 */
export function entryIn(index: Readonly<Index>, sessionKey: string): SessionEntry | undefined {
  const entry = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  return typeof entry?.sessionId === "string" ? entry : undefined
}

/** Puts a new summary into a chat's entry. Does nothing if the chat was deleted in the meantime. */
export function addSummary(index: Index, sessionKey: string, summary: Summary) {
  const entry = entryIn(index, sessionKey)
  if (entry) index[sessionKey] = { ...entry, ...summary }
}

/**
 * Replaces an index with the result of `change`, unless that is undefined. The application edits the same file: if it
 * has written it in the meantime, `change` runs again on the new content (optimistic locking).
 */
export function editIndex(path: string, change: (index: Readonly<Index>) => Index | undefined) {
  for (;;) {
    const { version, index } = loadIndex(path)
    const changed = change(index)
    if (!changed) return
    const text = JSON.stringify(changed, null, 2)
    if (!replacePrivateFile(path, text, () => indexVersion(path) === version)) continue
    cachedIndexes.set(path, { version: "", text, index: changed, unsaved: {} })
    return
  }
}
