import { existsSync, renameSync } from "node:fs"
import { dirname } from "node:path"
import { readTextIfExists } from "../core/files/edit-json-file.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { log } from "../core/log.ts"
import type { Index } from "./index-cache.ts"
import { orphanedEntries } from "./orphaned-transcripts.ts"
import { transcriptPathIn } from "./transcript-file.ts"

/**
 * Replaces a corrupt or missing session index, which would otherwise hide every chat for good. The new one has the
 * intact entries, the entries of `last` (the cached index, which still has the user's names) and those that can be
 * rebuilt from transcripts. A corrupt file is kept under another name.
 */
export function repairIndex(path: string, last: Index = {}) {
  const oldText = readTextIfExists(path)
  const entries =
    oldText === undefined ? last : { ...withTranscript(dirname(path), last), ...parseIntactEntries(oldText) }
  const index = { ...orphanedEntries(dirname(path), entries), ...entries }
  const aside = `${path}.broken-${Date.now()}`
  // Renamed only when the new file is on disk: a full disk may have corrupted the old one.
  const isWritten = replacePrivateFile(path, JSON.stringify(index, null, 2), () => {
    if (oldText === undefined) return !existsSync(path)
    renameSync(path, aside)
    return true
  })
  if (!isWritten) return
  const count = `${Object.keys(index).length} chats were saved`
  log.error(
    oldText === undefined
      ? `${path} was missing: ${count}`
      : `${path} was corrupt: ${count}, the old file is ${aside}`,
  )
}

/** Leaves out the chats that were deleted since. */
const withTranscript = (folder: string, index: Index): Index =>
  Object.fromEntries(
    Object.entries(index).filter(
      ([, entry]) => entry?.sessionId && existsSync(transcriptPathIn(folder, entry)),
    ),
  )

/** Parses each entry by itself, from a line such as `  "agent:main:a": {` to the next line with its closing `  }`. */
const parseIntactEntries = (text: string): Index =>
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
