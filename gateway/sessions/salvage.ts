import { readFileSync, renameSync } from "node:fs"
import { log } from "../config/log.ts"
import { writeFileAtomic } from "../config/write-file.ts"

/**
 * A damaged session list would stay damaged for good, and hide every chat. The entries that are whole go into a
 * new one, and the damaged file is kept.
 */
export function salvageIndex(path: string) {
  const entries = readFileSync(path, "utf8")
    .split(/^(?= {2}"agent:)/m)
    .map(part => parse(`{${part.slice(0, part.search(/^ {2}\}/m) + 3)}}`))
  const index = Object.assign({}, ...entries)
  const aside = `${path}.broken-${Date.now()}`
  // Only once the new one is on disk: a full disk may be what damaged the old one.
  writeFileAtomic(path, JSON.stringify(index, null, 2), () => {
    renameSync(path, aside)
    return true
  })
  log.error(`${path} was damaged: ${Object.keys(index).length} chats were saved, the old file is ${aside}`)
}

function parse(text: string): object {
  try {
    return JSON.parse(text)
  } catch {
    return {}
  }
}
