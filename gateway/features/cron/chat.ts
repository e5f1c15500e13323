import { readdirSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { replaceFile } from "../../core/files/write-file-atomic.ts"
import { changeEntry, ensureEntry } from "../../sessions/index-file.ts"
import { readRecords, type TranscriptRecord, transcriptPath } from "../../sessions/transcript.ts"
import { type Job, sessionKeyOf } from "./job.ts"
import { countRuns, partOldRuns } from "./prune-runs.ts"

const mostRuns = 200
const keptRuns = 100

/** Makes the chat of a task ready for its next run. */
export function openChat(job: Job) {
  const sessionKey = sessionKeyOf(job)
  const own = `Cron: ${job.name}`
  const { label } = ensureEntry(sessionKey, { label: own })
  // The user can give a chat another name.
  if (label !== own && (!label || label.startsWith("Cron: "))) changeEntry(sessionKey, { label: own })

  const records = readRecords(sessionKey)
  if (countRuns(records) >= mostRuns) putAsideOldRuns(transcriptPath(sessionKey)!, records)
}

/**
 * Of the files with old runs only the latest stays: a task may run every minute for years. They have names by which
 * they are counted and deleted with the chat.
 */
function putAsideOldRuns(transcript: string, records: readonly TranscriptRecord[]) {
  const { old, staying } = partOldRuns(records, keptRuns)
  const start = `${basename(transcript)}.reset.`
  const folder = dirname(transcript)
  const latest = start + new Date().toISOString().replaceAll(":", "-")
  // Where this is cut, the next run does it all again, and what was written here goes as an older file.
  write(join(folder, latest), old)
  write(transcript, staying)
  for (const name of readdirSync(folder))
    if (name.startsWith(start) && name !== latest) rmSync(join(folder, name))
}

const write = (path: string, records: readonly TranscriptRecord[]) =>
  replaceFile(path, records.map(record => `${JSON.stringify(record)}\n`).join(""), { mode: 0o600 })
