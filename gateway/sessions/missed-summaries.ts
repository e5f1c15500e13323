import { statSync } from "node:fs"
import { dirname } from "node:path"
import { log } from "../core/log.ts"
import type { Index } from "./index-cache.ts"
import { type Summary, summaryOf } from "./summary.ts"
import { readableRecordsOf, transcriptPathIn } from "./transcript-file.ts"

/**
 * Milliseconds. The index can be slightly newer than a transcript that it doesn't cover: the application may have
 * written it since, for a new name, based on what it had read before.
 */
const toleranceMs = 2000
/**
 * Limits how many transcripts are read: in a copied home, all of them look new. In the second before a crash, no more
 * chats can get a message.
 */
const maxMissed = 20

/**
 * Returns the summaries of transcripts that are newer than the index, since the gateway was killed before it wrote
 * them.
 */
export function missedSummaries(indexPath: string, index: Readonly<Index>): Record<string, Summary> {
  const folder = dirname(indexPath)
  const indexModifiedAt = modifiedAt(indexPath)
  const newer = Object.entries(index).flatMap(([key, entry]) => {
    if (typeof entry?.sessionId !== "string") return []
    const path = transcriptPathIn(folder, entry)
    const changedAt = modifiedAt(path)
    return changedAt >= indexModifiedAt - toleranceMs && changedAt > (entry.updatedAt || 0)
      ? [{ key, entry, path, changedAt }]
      : []
  })
  const latest = newer.sort((one, other) => other.changedAt - one.changedAt).slice(0, maxMissed)
  const found = latest.flatMap(({ key, entry, path }) => {
    try {
      return [[key, summaryOf(readableRecordsOf(path), entry)] as const]
    } catch (error) {
      // An unexpected record must not hide all chats.
      log.error(`${path} cannot be summarised: ${(error as Error).message}`)
      return []
    }
  })
  return Object.fromEntries(found)
}

function modifiedAt(path: string): number {
  try {
    return Math.floor(statSync(path).mtimeMs)
  } catch {
    return 0
  }
}
