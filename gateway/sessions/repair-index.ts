import { existsSync, renameSync } from "node:fs"
import { dirname } from "node:path"
import { readText } from "../core/files/edit-json-file.ts"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import { log } from "../core/log.ts"
import type { Index } from "./index-cache.ts"
import { lostChats } from "./orphaned-transcripts.ts"
import { transcriptOf } from "./transcript-file.ts"

/**
 * A damaged session list would stay damaged for good, and hide every chat. The entries that are whole go into a
 * new one, with those that can be made anew, and the damaged file is kept. `last` knows the names of the others.
 */
export function salvageIndex(path: string, last: Index = {}) {
  const damaged = readText(path)
  const entries =
    damaged === undefined ? last : { ...withTranscript(dirname(path), last), ...wholeEntries(damaged) }
  const index = { ...lostChats(dirname(path), entries), ...entries }
  const aside = `${path}.broken-${Date.now()}`
  // Only once the new one is on disk: a full disk may be what damaged the old one.
  const isWritten = writeFileAtomic(path, JSON.stringify(index, null, 2), () => {
    if (damaged === undefined) return !existsSync(path)
    renameSync(path, aside)
    return true
  })
  if (!isWritten) return
  const count = `${Object.keys(index).length} chats were saved`
  log.error(
    damaged === undefined
      ? `${path} was missing: ${count}`
      : `${path} was damaged: ${count}, the old file is ${aside}`,
  )
}

/** Without the chats that were deleted since. */
const withTranscript = (folder: string, index: Index): Index =>
  Object.fromEntries(
    Object.entries(index).filter(([, entry]) => entry?.sessionId && existsSync(transcriptOf(folder, entry))),
  )

const wholeEntries = (text: string): Index =>
  Object.assign(
    {},
    ...text.split(/^(?= {2}"agent:)/m).map(part => parse(`{${part.slice(0, part.search(/^ {2}\}/m) + 3)}}`)),
  )

function parse(text: string): object {
  try {
    return JSON.parse(text)
  } catch {
    return {}
  }
}
