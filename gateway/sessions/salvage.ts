import { renameSync, statSync } from "node:fs"
import { dirname, join } from "node:path"
import { readText } from "../config/edit-file.ts"
import { log } from "../config/log.ts"
import { writeFileAtomic } from "../config/write-file.ts"
import { recordedIds } from "./replay-table.ts"

/**
 * A damaged session list would stay damaged for good, and hide every chat. The entries that are whole go into a
 * new one, with those that can be made anew, and the damaged file is kept.
 */
export function salvageIndex(path: string) {
  const entries = (readText(path) ?? "")
    .split(/^(?= {2}"agent:)/m)
    .map(part => parse(`{${part.slice(0, part.search(/^ {2}\}/m) + 3)}}`))
  const index = Object.assign(entriesFromTranscripts(dirname(path)), ...entries)
  const aside = `${path}.broken-${Date.now()}`
  // Only once the new one is on disk: a full disk may be what damaged the old one.
  writeFileAtomic(path, JSON.stringify(index, null, 2), () => {
    renameSync(path, aside)
    return true
  })
  log.error(`${path} was damaged: ${Object.keys(index).length} chats were saved, the old file is ${aside}`)
}

/** Without their labels. The page finds their titles by itself. */
function entriesFromTranscripts(folder: string): object {
  try {
    const entries = [...recordedIds()].flatMap(([key, sessionId]) => {
      const sessionFile = `${sessionId}.jsonl`
      const transcript = statSync(join(folder, sessionFile), { throwIfNoEntry: false })
      return transcript ? [[key, { sessionId, sessionFile, updatedAt: Math.round(transcript.mtimeMs) }]] : []
    })
    return Object.fromEntries(entries)
  } catch (error) {
    log.error(`The chats that ${folder} holds cannot be looked up: ${(error as Error).message}`)
    return {}
  }
}

function parse(text: string): object {
  try {
    return JSON.parse(text)
  } catch {
    return {}
  }
}
