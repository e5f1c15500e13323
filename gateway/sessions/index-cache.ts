import { readdirSync, statSync } from "node:fs"
import { dirname } from "node:path"
import { parseObject } from "../config/parse.ts"
import { readText } from "../core/files/edit-json-file.ts"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import type { SessionEntry } from "./index-file.ts"
import { missedSummaries } from "./missed-summaries.ts"
import { salvageIndex } from "./repair-index.ts"
import type { Summary } from "./summary.ts"

export type Index = Record<string, SessionEntry>

/** A list as it was last read or written: a question asks for its chat some twenty times, and the list has megabytes. */
type Known = {
  /** Of the file; empty when that has to be looked at again. */
  stamp: string
  text?: string
  index: Index
  /** What the index has and the text doesn't yet. */
  late: Record<string, Summary>
}

const known = new Map<string, Known>()

/** The list in a file, as it is now. */
export function loadIndex(path: string): Known {
  // A writer that overwrites the file in place leaves it cut short for a moment, or takes it away.
  for (let attempt = 1; ; attempt++) {
    const stamp = stampOf(path)
    const last = known.get(path)
    if (stamp && last?.stamp === stamp) return last
    const text = readText(path)
    // This program's own writing.
    if (text !== undefined && last?.text === text) return Object.assign(last, { stamp })
    const index = parse(text)
    if (index) {
      const late = last?.late ?? missedSummaries(path, index)
      for (const [key, summary] of Object.entries(late)) addSummary(index, key, summary)
      const read = { stamp, text, index, late }
      known.set(path, read)
      return read
    }
    if (text === undefined && !hasTranscripts(dirname(path))) return { stamp, index: {}, late: {} }
    if (attempt % 10 === 0) salvageIndex(path, last?.index)
    else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
  }
}

/** Another one after each writing; empty when there is no file. */
function stampOf(path: string): string {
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

/** What leads to no transcript is none. */
export function entryIn(index: Readonly<Index>, sessionKey: string): SessionEntry | undefined {
  const entry = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  return typeof entry?.sessionId === "string" ? entry : undefined
}

/** A chat that was deleted meanwhile stays so. */
export function addSummary(index: Index, sessionKey: string, summary: Summary) {
  const entry = entryIn(index, sessionKey)
  if (entry) index[sessionKey] = { ...entry, ...summary }
}

/**
 * Puts what `change` makes of a list in its place, unless that is nothing. The application edits the same file without
 * a lock, so it is looked at again right before it is replaced, and the change is made anew.
 */
export function editIndex(path: string, change: (index: Readonly<Index>) => Index | undefined) {
  for (;;) {
    const { stamp, index } = loadIndex(path)
    const changed = change(index)
    if (!changed) return
    const text = JSON.stringify(changed, null, 2)
    if (!writeFileAtomic(path, text, () => stampOf(path) === stamp)) continue
    known.set(path, { stamp: "", text, index: changed, late: {} })
    return
  }
}
