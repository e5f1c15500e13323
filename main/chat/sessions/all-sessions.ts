import { isPlainObject } from "../../../common/plain-object.ts"
import { listAgentFolders } from "../../gateway/config/agent-folders.ts"
import { readSessionIndex, type SessionEntry, type SessionIndex, sessionsDirOf } from "./session-index.ts"

/** Returns the sessions of all agents from the gateway's indexes. Indexes that can't be read are left out. */
export async function listAllSessions(): Promise<SessionEntry[]> {
  const readIndex = (agentId: string) => readSessionIndex(sessionsDirOf(agentId)).catch(() => ({}))
  const indexes = await Promise.all((await listAgentFolders()).map(readIndex))
  return indexes.flatMap(sessionIndexEntries)
}

/** Returns the sessions of an index, in either of its layouts. */
export function sessionIndexEntries({ sessions, ...others }: SessionIndex): SessionEntry[] {
  return [...Object.values(others), ...(Array.isArray(sessions) ? sessions : [])].filter(isPlainObject)
}
