import type { SessionSummary } from "../../../common/host/sessions.ts"
import { locateTranscriptFile } from "./find-transcript.ts"
import { openGatewayStateDb } from "./gateway-state-db.ts"
import { readSessionIndex, type SessionIndex, sessionsDirOf } from "./session-index.ts"
import { parseAgentSessionKey } from "./session-key.ts"
import { summarizeTranscript } from "./summarize-transcript.ts"

const maxConcurrentFiles = 6

/**
 * Returns one summary for each key, in the same order. If a transcript can't be read, its summary has only the folder.
 */
export async function sessionSummaries(sessionKeys: readonly string[]): Promise<SessionSummary[]> {
  const folders = openGatewayStateDb(sessionKeys)
  const indexes = new Map<string, Promise<SessionIndex>>()
  const readIndexOnce = (sessionsDir: string) => {
    const index = indexes.get(sessionsDir) ?? readSessionIndex(sessionsDir)
    indexes.set(sessionsDir, index)
    return index
  }

  const summaries: SessionSummary[] = []
  const waiting = sessionKeys.entries()
  const worker = async () => {
    for (const [position, key] of waiting) {
      summaries[position] = await summarizeSession(key, folders.get(key.trim()) ?? null, readIndexOnce)
    }
  }
  await Promise.all(Array.from({ length: maxConcurrentFiles }, worker))
  return summaries
}

async function summarizeSession(
  sessionKey: string,
  workspacePath: string | null,
  readIndex: (sessionsDir: string) => Promise<SessionIndex>,
): Promise<SessionSummary> {
  const empty = { sessionKey, firstUserText: null, lastTimestamp: null, workspacePath }
  const parts = parseAgentSessionKey(sessionKey)
  if (!parts) return empty
  try {
    const sessionsDir = sessionsDirOf(parts.agentId)
    const path = locateTranscriptFile(sessionKey, sessionsDir, await readIndex(sessionsDir))
    return path ? { ...empty, ...(await summarizeTranscript(path)) } : empty
  } catch {
    return empty
  }
}
