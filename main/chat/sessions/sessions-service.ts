/*
 * Handles requests about chat sessions: deleting, renaming, summarizing, and reading messages or
 * turn timings. Payloads arrive as `unknown`, so the handlers pick out and check the fields they
 * need before passing them on. History and timings take the same path: find the transcript file,
 * read its last records with `readTranscriptTail`, then convert them. A transcript that can't be
 * found or read becomes a `failed` result there, whereas `rename` throws if it gets no usable
 * label. No state is kept between calls.
 */
import { join } from "node:path"
import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { trimmedText } from "../../core/text-of.ts"
import { deleteSession } from "./delete-session.ts"
import { locateTranscriptFile } from "./find-transcript.ts"
import { renameSession } from "./rename-session.ts"
import { readSessionIndex, sessionsDirOf } from "./session-index.ts"
import { isSafeId, parseAgentSessionKey, requiredSessionKey } from "./session-key.ts"
import { sessionSummaries } from "./session-summaries.ts"
import { messageWithFiles } from "./transcript-record.ts"
import { readTranscriptTail } from "./transcript-tail.ts"
import { computeTurnTimings } from "./turn-timings.ts"

const defaultHistory = 200
const defaultTimings = 1000

const failed = (error: string) => ({ success: false as const, error })

export function createSessionsHostService(): HostService<"sessions"> {
  return {
    // Being async, it turns an error thrown while the key is read into a rejected promise.
    delete: async (payload: unknown) => deleteSession(requiredSessionKey(payload)),

    async rename(payload: unknown) {
      const key = requiredSessionKey(payload)
      const { label, title } = fieldsOf(payload)
      // A null or absent label falls back to the title, but an empty label doesn't.
      const newLabel = label ?? title
      if (typeof newLabel !== "string") throw new Error("Label cannot be empty")
      return renameSession(key, newLabel)
    },

    async summaries(payload: unknown) {
      const { sessionKeys } = fieldsOf(payload)
      const keys = Array.isArray(sessionKeys) ? sessionKeys : []
      // Entries that aren't agent session keys are dropped silently, so one bad key doesn't fail
      // the whole request.
      const known = keys.filter(isAgentSessionKey)
      return { success: true, summaries: await sessionSummaries(known) }
    },

    async history(payload: unknown) {
      const fields = fieldsOf(payload)
      const sessionKey = trimmedText(fields.sessionKey)
      const limit = limitOf(fields.limit, defaultHistory)
      try {
        // A session key takes precedence; the agent and session ids are only looked at without
        // one.
        const path = sessionKey
          ? await transcriptOf(sessionKey)
          : transcriptById(trimmedText(fields.agentId), trimmedText(fields.sessionId))
        // `transcriptById` reports bad ids by returning a `failed` result instead of a path, which
        // is passed on as it is.
        if (typeof path !== "string") return path
        const records = await readTranscriptTail(path, limit)
        return { success: true, messages: records.map(messageWithFiles) }
      } catch (error) {
        // `transcriptOf` throws plain errors without a code, so with a session key every failure
        // counts as not found. With ids, only a missing file does.
        const isGone = sessionKey || (error as NodeJS.ErrnoException).code === "ENOENT"
        return failed(isGone ? "Transcript not found" : "Failed to load transcript")
      }
    },

    async turnTimings(payload: unknown) {
      const fields = fieldsOf(payload)
      const sessionKey = trimmedText(fields.sessionKey)
      if (!sessionKey) return failed("sessionKey is required")
      try {
        const path = await transcriptOf(sessionKey)
        const records = await readTranscriptTail(path, limitOf(fields.limit, defaultTimings))
        return { success: true, timings: computeTurnTimings(records) }
      } catch {
        return failed("Transcript not found")
      }
    },
  }
}

function limitOf(limit: unknown, fallback: number): number {
  // Zero, negative and non-finite limits give the fallback. Fractions and huge numbers pass, since
  // `readTranscriptTail` rounds and caps them.
  return typeof limit === "number" && Number.isFinite(limit) && limit > 0 ? limit : fallback
}

async function transcriptOf(sessionKey: string): Promise<string> {
  const parts = parseAgentSessionKey(sessionKey)
  if (!parts) throw new Error("No session key")
  const sessionsDir = sessionsDirOf(parts.agentId)
  const path = locateTranscriptFile(sessionKey, sessionsDir, await readSessionIndex(sessionsDir))
  if (!path) throw new Error("No transcript")
  return path
}

function transcriptById(agentId?: string, sessionId?: string) {
  if (!agentId || !sessionId) return failed("agentId and sessionId are required")
  // Both ids become parts of a file path, so they must be checked before the join.
  if (!isSafeId(agentId) || !isSafeId(sessionId)) return failed("Invalid transcript identifier")
  return join(sessionsDirOf(agentId), `${sessionId}.jsonl`)
}
