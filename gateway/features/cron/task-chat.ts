import { readdirSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { replaceFile } from "../../core/files/replace-file.ts"
import { changeEntry, ensureEntry } from "../../sessions/index-file.ts"
import { readRecords, type TranscriptRecord, transcriptPath } from "../../sessions/transcript.ts"
import { type Job, sessionKeyOf } from "./job.ts"
import { countRuns, splitOldRuns } from "./prune-runs.ts"

/** When a chat has this many runs, all but the latest ones are archived. */
const archiveAfterRuns = 200
const keptRuns = 100

/** Prepares the chat of a task for its next run: its name follows the task, and old runs are moved to another file. */
export function prepareTaskChat(job: Job) {
  const sessionKey = sessionKeyOf(job)
  const taskLabel = `Cron: ${job.name}`
  const { label } = ensureEntry(sessionKey, { label: taskLabel })
  // A name that the user gave the chat stays.
  if (label !== taskLabel && (!label || label.startsWith("Cron: ")))
    changeEntry(sessionKey, { label: taskLabel })

  const records = readRecords(sessionKey)
  if (countRuns(records) >= archiveAfterRuns) archiveOldRuns(transcriptPath(sessionKey)!, records)
}

/**
 * Moves old runs to an archive, and deletes earlier archives: a task may run every minute for years. The application
 * recognises the archive's name, counts its usage, and deletes it with the chat.
 */
function archiveOldRuns(transcript: string, records: readonly TranscriptRecord[]) {
  const { old, staying } = splitOldRuns(records, keptRuns)
  const start = `${basename(transcript)}.reset.`
  const folder = dirname(transcript)
  const latest = start + new Date().toISOString().replaceAll(":", "-")
  // If the gateway ends between these writes, the next run repeats both, and deletes this archive as an earlier one.
  writeRecords(join(folder, latest), old)
  writeRecords(transcript, staying)
  for (const name of readdirSync(folder))
    if (name.startsWith(start) && name !== latest) rmSync(join(folder, name))
}

const writeRecords = (path: string, records: readonly TranscriptRecord[]) =>
  replaceFile(path, records.map(record => `${JSON.stringify(record)}\n`).join(""), { mode: 0o600 })
