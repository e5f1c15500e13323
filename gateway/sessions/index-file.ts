import { randomUUID } from "node:crypto"
import { readFileSync } from "node:fs"
import { join } from "node:path"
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

/** Every session of an agent by its key; {} when it has none yet. */
export function readIndex(agentId: string): Index {
  const path = indexPath(agentId)
  // The application overwrites this file in place: a text that is cut short is complete a moment later.
  for (let attempt = 1; ; attempt++) {
    try {
      return JSON.parse(readFileSync(path, "utf8")) as Index
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return {}
      if (!(error instanceof SyntaxError)) throw error
      if (attempt === 10) return salvageIndex(path)
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
    }
  }
}

export function readEntry(sessionKey: string): SessionEntry | undefined {
  const index = readIndex(parseSessionKey(sessionKey).agentId)
  return Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
}

/**
 * Sets fields of an existing entry; `undefined` removes one. Answers false, and writes nothing, when the
 * entry is gone: the user deleted the chat.
 */
export function changeEntry(sessionKey: string, fields: Partial<SessionEntry>): boolean {
  const { agentId } = parseSessionKey(sessionKey)
  const index = readIndex(agentId)
  const entry = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  if (!entry) return false
  index[sessionKey] = { ...entry, ...fields }
  writeFileAtomic(indexPath(agentId), JSON.stringify(index, null, 2))
  return true
}

/** The entry of a session, made new when there is none, and shown in the list from now on. */
export function ensureEntry(sessionKey: string, fields: { unlisted?: true } = {}): SessionEntry {
  const { agentId } = parseSessionKey(sessionKey)
  const index = readIndex(agentId)
  const known = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  if (known && !known.unlisted) return known
  const sessionId = known?.sessionId ?? randomUUID()
  const entry = {
    sessionFile: `${sessionId}.jsonl`,
    ...known,
    sessionId,
    updatedAt: Date.now(),
    unlisted: undefined,
    ...fields,
  }
  index[sessionKey] = entry
  writeFileAtomic(indexPath(agentId), JSON.stringify(index, null, 2))
  return entry
}
