import { readFileSync, renameSync } from "node:fs"
import { log } from "../config/log.ts"
import { writeFileAtomic } from "../config/write-file.ts"

/**
 * A session list whose writing was cut short stays damaged for good, and every chat with it. What stands before
 * the cut is whole: it goes on from there, and the damaged file is kept.
 */
export function salvageIndex(path: string): Record<string, never> {
  const text = readFileSync(path, "utf8")
  const lastEntry = text.lastIndexOf("\n  }")
  const index = parse(lastEntry > 0 ? `${text.slice(0, lastEntry)}\n  }\n}` : "{}")
  const aside = `${path}.broken-${Date.now()}`
  renameSync(path, aside)
  writeFileAtomic(path, JSON.stringify(index, null, 2))
  log.error(`${path} was damaged: ${Object.keys(index).length} chats were saved, the old file is ${aside}`)
  return index
}

function parse(text: string) {
  try {
    return JSON.parse(text)
  } catch {
    return {}
  }
}
