import { readFile } from "node:fs/promises"
import type { TokenUsageEntry } from "../../../common/host/usage.ts"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { millisecondsOf } from "../../chat/sessions/transcript-record.ts"
import { logger } from "../../core/logger.ts"
import { parseTranscriptUsage } from "./parse-transcript.ts"
import { listSessionTranscripts } from "./session-transcripts.ts"
import { toFiniteNumber } from "./token-counts.ts"

export const createUsageHostService = (): HostService<"usage"> => ({
  recentTokenHistory: (payload: unknown) => getRecentTokenHistory(limitOf(payload)),
})

/** For callers of the older IPC channel, for which only a number is a limit. */
export function legacyTokenHistory(payload: unknown): Promise<TokenUsageEntry[]> {
  const limit = isPlainObject(payload) ? payload.limit : payload
  return getRecentTokenHistory(typeof limit === "number" ? limitOf(limit) : undefined)
}

function limitOf(payload: unknown): number | undefined {
  const limit = toFiniteNumber(isPlainObject(payload) ? payload.limit : payload)
  return limit === undefined ? undefined : Math.max(1, Math.floor(limit))
}

/** Returns the usage of model calls, the newest first. With a limit, reads only the chats that changed last. */
async function getRecentTokenHistory(limit = Number.POSITIVE_INFINITY): Promise<TokenUsageEntry[]> {
  let entries: TokenUsageEntry[] = []
  for (const { filePath, sessionId, agentId } of await listSessionTranscripts()) {
    if (entries.length >= limit) break
    try {
      const text = await readFile(filePath, "utf8")
      const found = parseTranscriptUsage(text, { sessionId, agentId }, limit - entries.length)
      entries = entries.concat(found)
    } catch (error) {
      logger.debug(`Failed to read token usage transcript ${filePath}:`, error)
    }
  }
  const timeOf = ({ timestamp }: TokenUsageEntry) => millisecondsOf(timestamp) ?? 0
  return entries.sort((one, other) => timeOf(other) - timeOf(one))
}
