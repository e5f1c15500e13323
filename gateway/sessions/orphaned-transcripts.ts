import { readdirSync, statSync } from "node:fs"
import { join } from "node:path"
import { sessionsByRunId } from "../agent/runs-table.ts"
import { log } from "../core/log.ts"
import type { Index } from "./index-cache.ts"
import { recordedIds } from "./session-folders.ts"
import { summaryOf } from "./summary.ts"
import { readableRecordsOf } from "./transcript-file.ts"

/**
 * Returns entries for the transcripts in a folder that `entries` doesn't contain, without the names that the user gave
 * them. The session key is only known for chats that were opened in a folder, and for those of the latest runs.
 */
export function orphanedEntries(folder: string, entries: Index): Index {
  try {
    const listed = new Set(Object.values(entries).map(entry => entry?.sessionId))
    const keys = new Map([...recordedIds()].map(([key, sessionId]) => [sessionId, key]))
    const runs = sessionsByRunId()
    const found = readdirSync(folder).flatMap(sessionFile => {
      const [, sessionId] = /^([^.]+)\.jsonl$/.exec(sessionFile) ?? []
      if (!sessionId || listed.has(sessionId)) return []
      const path = join(folder, sessionFile)
      const records = readableRecordsOf(path)
      const key = keys.get(sessionId) ?? records.map(({ id }) => runs.get(id)).find(Boolean)
      const summary = summaryOf(records)
      const updatedAt = summary.updatedAt || Math.round(statSync(path).mtimeMs)
      return key ? [[key, { sessionId, sessionFile, ...summary, updatedAt }] as const] : []
    })
    return Object.fromEntries(found)
  } catch (error) {
    log.error(`The transcripts in ${folder} cannot be read: ${(error as Error).message}`)
    return {}
  }
}
