import { existsSync, renameSync } from "node:fs"
import { changeEntry } from "./index-file.ts"
import { transcriptPath } from "./transcript.ts"

/**
 * Begins the transcript of a session anew. The old one stays beside it under a name by which it is counted and
 * deleted with the chat. Only for a session in which nothing runs.
 */
export function beginAnew(sessionKey: string) {
  const path = transcriptPath(sessionKey)
  if (!path || !existsSync(path)) return
  renameSync(path, `${path}.reset.${new Date().toISOString().replaceAll(":", "-")}`)
  changeEntry(sessionKey, { derivedTitle: undefined, lastMessagePreview: undefined })
}
