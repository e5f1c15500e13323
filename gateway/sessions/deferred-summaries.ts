import { log } from "../core/log.ts"
import { addSummary, editIndex, loadIndex } from "./index-cache.ts"
import type { Summary } from "./summary.ts"

const lateMs = 1000

/**
 * Everybody is told a chat's new summary at once. The list, which is long after some years, is written a second later:
 * what a kill takes is made anew from the transcripts.
 */
export function summarise(path: string, sessionKey: string, summary: Summary) {
  const { index, late } = loadIndex(path)
  late[sessionKey] = { ...late[sessionKey], ...summary }
  addSummary(index, sessionKey, summary)
  if (soonWritten.has(path)) return
  soonWritten.add(path)
  setTimeout(writeSummaries, lateMs, path).unref()
}

const soonWritten = new Set<string>()

function writeSummaries(path: string) {
  soonWritten.delete(path)
  try {
    // Another change can have taken them along.
    if (Object.keys(loadIndex(path).late).length) editIndex(path, index => index)
  } catch (error) {
    log.error(`The list of chats could not be brought up to date: ${(error as Error).message}`)
  }
}

process.on("exit", () => soonWritten.forEach(writeSummaries))
