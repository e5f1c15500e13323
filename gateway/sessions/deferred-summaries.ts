import { log } from "../core/log.ts"
import { addSummary, editIndex, loadIndex } from "./index-cache.ts"
import type { Summary } from "./summary.ts"

const lateMs = 1000

/**
 * Updates a chat's summary immediately in memory, and a second later on disk, together with other changes (a
 * write-behind cache): after some years, the index is a long file. What is lost in a crash is rebuilt from the
 * transcripts.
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
    // Another change may have written them already.
    if (Object.keys(loadIndex(path).late).length) editIndex(path, index => index)
  } catch (error) {
    log.error(`The session index could not be updated: ${(error as Error).message}`)
  }
}

process.on("exit", () => soonWritten.forEach(writeSummaries))
