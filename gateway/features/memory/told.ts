import { existsSync, readdirSync } from "node:fs"
import { join } from "node:path"
import { quoteFile } from "../../agent/quote-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import type { RunScene } from "../feature.ts"
import { dayOfNote, memoryFile, noteOf, notesFolder, yesterday } from "./places.ts"

/** As much of older notes as fits in here: a wish holds for longer than two days. */
const longestNotes = 8000

/** What the agent knows from other chats without looking for it. */
export function tellMemory({ sessionKey }: RunScene): string {
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  const files = [quoteFile(memoryFile(workspace)), ...newestNotes(workspace)].filter(Boolean)
  return files.length ? `What you remember from earlier chats:\n${files.join("\n\n")}` : ""
}

function newestNotes(workspace: string): string[] {
  const folder = notesFolder(workspace)
  const names = existsSync(folder) ? readdirSync(folder) : []
  const days = names.flatMap(name => dayOfNote(`memory/${name}`) ?? []).sort()
  const notes: string[] = []
  let room = longestNotes
  for (const day of days.reverse()) {
    const note = quoteFile(join(workspace, noteOf(day)))
    if (day < yesterday()) room -= note.length
    if (room < 0) break
    notes.unshift(note)
  }
  return notes
}
