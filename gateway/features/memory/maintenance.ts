import { addEntries, entriesIn, isRepeated, listOf, removeEntries } from "./diary.ts"
import { backfilledDays, editDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"
import { addBackfilledSignals, updateSignals } from "./light-phase.ts"
import { today } from "./memory-paths.ts"
import { readNotes } from "./read-notes.ts"
import { archiveSignals, editSignals, readSignals } from "./signals.ts"

/** Adds entries to the diary for past days that have none: lists of their notes. */
export async function backfillDiary() {
  const { workspace } = dreamer()
  const notes = (await readNotes(workspace)).filter(({ day }) => day < today())
  const dreamt = readSignals(workspace).signals.filter(({ isDreamt }) => isDreamt)
  const dreamtKeys = new Set(dreamt.map(({ key }) => key))
  let written: string[] = []
  editDiary(workspace, diary => {
    const known = new Set(entriesIn(diary).map(({ day }) => day))
    // A night's entry covers everything new under one date, so the diary may cover a day without an entry, too.
    const missing = [...Map.groupBy(notes, ({ day }) => day)].filter(
      ([day, lines]) => !known.has(day) && lines.some(({ key }) => !dreamtKeys.has(key)),
    )
    written = missing.map(([day]) => day)
    return addEntries(
      diary,
      missing.map(([day, lines]) => ({ day, text: listOf(lines), isBackfilled: true })),
    )
  })
  const added = notes.filter(({ day }) => written.includes(day))
  editSignals(workspace, signals => addBackfilledSignals(signals, added))
  return { written: written.length }
}

/** Removes the diary's entries that repeat an earlier one. */
export function dedupeDiary() {
  const { removed, kept } = removeFromDiary(diary => removeEntries(diary, isRepeated()))
  return { removedEntries: removed, keptEntries: kept }
}

/** Removes the entries that `backfillDiary` has added. */
export function resetDiary() {
  const { removed } = removeFromDiary(diary => removeEntries(diary, entry => entry.isBackfilled))
  return { removedEntries: removed }
}

function removeFromDiary(remove: (diary: string) => ReturnType<typeof removeEntries>) {
  let result = { removed: 0, kept: 0 }
  editDiary(dreamer().workspace, diary => {
    const { text, ...counts } = remove(diary)
    result = counts
    return text
  })
  return result
}

/** Rebuilds the signals from the notes and the diary. */
export async function repairSignals() {
  const { workspace } = dreamer()
  archiveSignals()
  await updateSignals(workspace)
  const days = backfilledDays(workspace)
  const notes = (await readNotes(workspace)).filter(({ day }) => days.has(day))
  editSignals(workspace, signals => addBackfilledSignals(signals, notes))
}

/** Removes the signals from backfilled days, unless they have been copied to MEMORY.md. */
export function resetGrounded() {
  let removed = 0
  editSignals(dreamer().workspace, signals => {
    const kept = signals.signals.filter(({ isGrounded, promotedAt }) => !isGrounded || promotedAt)
    removed = signals.signals.length - kept.length
    signals.signals = kept
  })
  return { removedShortTermEntries: removed }
}
