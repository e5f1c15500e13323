import { existsSync } from "node:fs"
import { type MemoryNote, readNotes } from "./read-notes.ts"
import { editSignals, newSignal, type Signals } from "./signals.ts"

/** The light dream: creates signals for new notes, and drops those whose notes were deleted. */
export async function updateSignals(workspace: string) {
  if (!existsSync(workspace)) throw new Error(`The agent's folder is gone: ${workspace}`)
  const notes = await readNotes(workspace)
  editSignals(workspace, signals => applyNotes(signals, notes))
}

/** Creates signals for the notes of earlier days that were backfilled in the diary. */
export function addBackfilledSignals(signals: Signals, notes: MemoryNote[]) {
  const known = new Set(signals.signals.map(({ key }) => key))
  for (const note of notes) {
    if (!known.has(note.key)) signals.signals.push({ ...newSignal(note), isGrounded: true })
    known.add(note.key)
  }
}

function applyNotes(signals: Signals, notes: MemoryNote[]) {
  const known = new Map(signals.signals.map(signal => [signal.key, signal]))
  for (const [key, same] of Map.groupBy(notes, ({ key }) => key)) {
    const latest = same.at(-1)!
    const before = known.get(key)
    if (!before && latest.day < signals.since) continue
    const { recalled = 0 } = before ?? {}
    known.set(key, { ...before, ...newSignal(latest), noted: same.length, recalled })
  }
  const noteKeys = new Set(notes.map(({ key }) => key))
  signals.signals = [...known.values()].filter(({ key, promotedAt }) => noteKeys.has(key) || promotedAt)
}
