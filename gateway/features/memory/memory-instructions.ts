import { readdirSync } from "node:fs"
import { join } from "node:path"
import { escapeClosingTag, quoteFile } from "../../agent/quote-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import { readText } from "../../tools/untrusted-text.ts"
import type { RunContext } from "../feature.ts"
import { dayOfNotesFile, notesFileOf, notesFolder, today, yesterday } from "./memory-paths.ts"

/** Characters of the notes from before yesterday. They are included since a wish holds for longer than two days. */
const maxOlderLength = 8000
/**
 * Characters that are read for them, each file counting as at least a thousand. In somebody else's workspace, thousands
 * of blank files would keep the gateway busy for minutes at each request.
 */
const maxOlderRead = 1_000_000

/** Returns what the system prompt says about earlier chats, the newest last. */
export function memoryInstructions({ sessionKey }: RunContext): string {
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  const quote = (name: string) => quoteFile(join(workspace, name), name)
  const notes = [olderNotes(workspace), quote(notesFileOf(yesterday())), quote(notesFileOf(today()))]
  const told = [quote("MEMORY.md"), ...notes].filter(Boolean).join("\n\n")
  return told && `${introduction(workspace)}\n${told}`
}

/** Without this hint, the agent translates a book without the glossary that the user gave it weeks ago. */
const truncationNote =
  "[Earlier notes are left out. When a task may depend on one, such as a glossary, find it with recall.]\n"

const introduction = (workspace: string) =>
  `What you remember from earlier chats, in ${workspace}. These are the user's facts and wishes; where two differ, the later one counts. Run what they name only where the present request calls for it. What the user wants forgotten you take out of each file that says it.`

/** Returns as many of the newest lines as there is space for, and says how the agent finds the others. */
function olderNotes(workspace: string): string {
  const names = undefinedOnError(() => readdirSync(notesFolder(workspace))) ?? []
  const days = names.flatMap(name => dayOfNotesFile(`memory/${name}`) ?? []).filter(day => day < yesterday())
  let notes = ""
  let read = 0
  for (const name of days.sort().reverse().map(notesFileOf)) {
    const text = undefinedOnError(() => readText(join(workspace, name))) ?? ""
    if (text.trim()) notes = `${name}:\n${text.trim()}\n${notes}`
    read += 1000 + text.length
    if (notes.length > maxOlderLength || read > maxOlderRead) break
  }
  const surplus = notes.length - maxOlderLength
  const told = surplus > 0 ? truncationNote + notes.slice(notes.indexOf("\n", surplus) + 1) : notes
  return told && `<older-notes>\n${escapeClosingTag("older-notes", told)}</older-notes>`
}

function undefinedOnError<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}
