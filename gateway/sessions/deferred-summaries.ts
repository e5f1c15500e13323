import { log } from "../core/log.ts"
import { addSummary, editIndex, loadIndex } from "./index-cache.ts"
import type { Summary } from "./summary.ts"

const writeDelayMs = 1000

/**
 * Updates a chat's summary immediately in memory, and a second later on disk, together with other changes (a
 * write-behind cache): after some years, the index is a long file. What is lost in a crash is rebuilt from the
 * transcripts.
 */
export function updateSummary(path: string, sessionKey: string, summary: Summary) {
  const { index, unsaved } = loadIndex(path)
  unsaved[sessionKey] = { ...unsaved[sessionKey], ...summary }
  addSummary(index, sessionKey, summary)
  if (pendingWrites.has(path)) return
  pendingWrites.add(path)
  setTimeout(writeSummaries, writeDelayMs, path).unref()
}

const pendingWrites = new Set<string>()

function writeSummaries(path: string) {
  pendingWrites.delete(path)
  try {
    // Another change may have written them already.
    if (Object.keys(loadIndex(path).unsaved).length) editIndex(path, index => index)
  } catch (error) {
    log.error(`The session index could not be updated: ${(error as Error).message}`)
  }
}

process.on("exit", () => pendingWrites.forEach(writeSummaries))
