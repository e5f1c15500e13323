import { statSync } from "node:fs"
import { dirname } from "node:path"
import { log } from "../core/log.ts"
import type { Index } from "./index-cache.ts"
import { type Summary, summaryOf } from "./summary.ts"
import { readableRecordsOf, transcriptOf } from "./transcript-file.ts"

/** The application may have written the list since, with what it had read there: a new name comes at any time. */
const lateMs = 2000
/** More can't have got a message in the second before a kill. A copied home has only new transcripts. */
const mostMissed = 20

/** What the transcripts tell that were written to after the list: the last program was killed in between. */
export function missedSummaries(list: string, index: Readonly<Index>): Record<string, Summary> {
  const folder = dirname(list)
  const listedAt = changeOf(list)
  const newer = Object.entries(index).flatMap(([key, entry]) => {
    if (typeof entry?.sessionId !== "string") return []
    const path = transcriptOf(folder, entry)
    const changedAt = changeOf(path)
    return changedAt >= listedAt - lateMs && changedAt > (entry.updatedAt || 0)
      ? [{ key, entry, path, changedAt }]
      : []
  })
  const latest = newer.sort((one, other) => other.changedAt - one.changedAt).slice(0, mostMissed)
  const found = latest.flatMap(({ key, entry, path }) => {
    try {
      return [[key, summaryOf(readableRecordsOf(path), entry)] as const]
    } catch (error) {
      // A record that nobody expected must not hide all chats.
      log.error(`${path} cannot be summed up: ${(error as Error).message}`)
      return []
    }
  })
  return Object.fromEntries(found)
}

function changeOf(path: string): number {
  try {
    return Math.floor(statSync(path).mtimeMs)
  } catch {
    return 0
  }
}
