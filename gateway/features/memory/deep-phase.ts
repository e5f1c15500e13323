import { readTextIfExists } from "../../core/files/edit-json-file.ts"
import { saveFile } from "../../tools/text-file.ts"
import { isAsRead, notesTarget } from "../../tools/untrusted-text.ts"
import { clockTime } from "../cron/clock.ts"
import { appendListItems } from "./append-list-items.ts"
import { updateSignals } from "./light-phase.ts"
import { memoryFile } from "./memory-paths.ts"
import { keyOf, type MemoryNote, readMemoryKeys, readNotes } from "./read-notes.ts"
import { editSignals, readSignals, type Signal, weightOf } from "./signals.ts"

const minWeight = 3

/** The deep dream: copies notes that came up repeatedly to MEMORY.md, where they stay for good. */
export async function promoteNotes(workspace: string) {
  await updateSignals(workspace)
  const ready = readSignals(workspace).signals.filter(
    signal => !signal.promotedAt && weightOf(signal) >= minWeight,
  )
  if (!ready.length) return
  const known = readMemoryKeys(workspace)
  const notes = new Map((await readNotes(workspace)).map(note => [note.key, note]))
  for (const signal of ready) if (!known.has(signal.key)) insertNote(workspace, signal, notes)
  const kept = new Set(ready.map(({ key }) => key))
  editSignals(workspace, ({ signals }) => {
    for (const signal of signals) if (kept.has(signal.key)) signal.promotedAt = clockTime()
  })
}

/**
 * Inserts a note before the lines that were noted later: if two of them contradict each other, the later one counts.
 */
function insertNote(workspace: string, { text, day, number }: Signal, notes: Map<string, MemoryNote>) {
  const file = notesTarget(memoryFile(workspace))
  const before = readTextIfExists(file)
  const lines = (before ?? "").split("\n")
  const later = lines.findIndex(line => {
    const note = notes.get(keyOf(line))
    return note && (note.day > day || (note.day === day && note.number > number))
  })
  if (later < 0) appendListItems(file, [text])
  else {
    const after = lines.toSpliced(later, 0, `- ${text}`).join("\n")
    saveFile(file, after, undefined, target => isAsRead(target, file, before))
  }
}
