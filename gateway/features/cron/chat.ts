import { readdirSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { runsOf } from "../../agent/active-run.ts"
import { beginAnew } from "../../sessions/begin-anew.ts"
import { changeEntry, ensureEntry } from "../../sessions/index-file.ts"
import { readRecords, transcriptPath } from "../../sessions/transcript.ts"
import { type Job, sessionKeyOf } from "./job.ts"

const mostRuns = 200

/** Makes the chat of a task ready for its next run. */
export function openChat(job: Job) {
  const sessionKey = sessionKeyOf(job)
  const own = `Cron: ${job.name}`
  const { label } = ensureEntry(sessionKey, { label: own })
  // The user can give a chat another name.
  if (label !== own && (!label || label.startsWith("Cron: "))) changeEntry(sessionKey, { label: own })

  const begun = readRecords(sessionKey).filter(record => record.type === "compaction" && !record.summary)
  if (begun.length < mostRuns || runsOf(sessionKey).length) return
  beginAnew(sessionKey)
  removeOlder(transcriptPath(sessionKey)!)
}

/** Of the transcripts that were put aside only the latest stays: a task may run every minute for years. */
function removeOlder(transcript: string) {
  const folder = dirname(transcript)
  const aside = readdirSync(folder).filter(name => name.startsWith(`${basename(transcript)}.reset.`))
  for (const name of aside.sort().slice(0, -1)) rmSync(join(folder, name))
}
