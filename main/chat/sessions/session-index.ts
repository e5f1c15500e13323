import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

/**
 * The gateway's index of an agent's sessions, in one of two layouts: an object by session key, or a list of entries in
 * the field `sessions`. Unknown fields are the gateway's, and are preserved.
 */
export type SessionIndex = Record<string, unknown>
export type SessionEntry = Record<string, unknown>

export const sessionsDirOf = (agentId: string) => join(getBrantlixStateDir(), "agents", agentId, "sessions")

export const sessionIndexPath = (sessionsDir: string) => join(sessionsDir, "sessions.json")

export async function readSessionIndex(sessionsDir: string): Promise<SessionIndex> {
  return parseSessionIndex(await readFile(sessionIndexPath(sessionsDir), "utf8"))
}

export function parseSessionIndex(text: string): SessionIndex {
  const index: unknown = JSON.parse(text)
  if (typeof index === "object" && index !== null) return index as SessionIndex
  throw new Error("The session index is not an object")
}

const isEntry = (value: unknown): value is SessionEntry => typeof value === "object" && value !== null

const hasKey = (entry: unknown, key: string) =>
  isEntry(entry) && (entry.key === key || entry.sessionKey === key)

/** Returns the session's entries in the list layout. There should be at most one. */
export function listedEntries({ sessions }: SessionIndex, sessionKey: string): SessionEntry[] {
  return Array.isArray(sessions) ? sessions.filter(entry => hasKey(entry, sessionKey)) : []
}

/** Returns the session's entry in the layout by key: an object, or only the name of the transcript. */
export function mappedEntry(index: SessionIndex, sessionKey: string): SessionEntry | string | undefined {
  const value = Object.hasOwn(index, sessionKey) ? index[sessionKey] : undefined
  return typeof value === "string" || isEntry(value) ? value : undefined
}

export function removeSessionIndexEntry(index: SessionIndex, sessionKey: string): void {
  if (Array.isArray(index.sessions)) {
    index.sessions = index.sessions.filter(entry => !hasKey(entry, sessionKey))
  } else {
    delete index[sessionKey]
  }
}

/** Returns false if the session has no entry that can have a label. */
export function setSessionLabel(index: SessionIndex, sessionKey: string, label: string): boolean {
  const mapped = mappedEntry(index, sessionKey)
  const entries = [...listedEntries(index, sessionKey), ...(isEntry(mapped) ? [mapped] : [])]
  for (const entry of entries) entry.label = label
  return entries.length > 0
}
