import { existsSync, renameSync } from "node:fs"
import { z } from "zod"
import { parseObject } from "../../config/parse-json.ts"
import { editJsonFile, readTextIfExists } from "../../core/files/edit-json-file.ts"
import { log } from "../../core/log.ts"
import { statePath } from "../../core/paths.ts"
import { clockTime } from "../cron/clock.ts"
import { entriesIn } from "./diary.ts"
import { readDiary } from "./diary-file.ts"
import { areDreamsEnabled, dreamer } from "./dreamer.ts"
import { today } from "./memory-paths.ts"
import { phases } from "./phases.ts"
import { type MemoryLine, type MemoryNote, notesIn } from "./read-notes.ts"

/** A signal: a note that may be worth keeping for good. */
const signalSchema = z.object({
  key: z.string(),
  /** The place where it was noted last. */
  path: z.string(),
  number: z.number(),
  day: z.string(),
  text: z.string(),
  /** How often the notes contain it. */
  noted: z.number(),
  recalled: z.number(),
  /** Set if it comes from a day that was backfilled in the diary. */
  isGrounded: z.boolean().optional(),
  /** Set if the diary covers it. */
  isDreamt: z.boolean().optional(),
  /** Since when it is in MEMORY.md. */
  promotedAt: z.number().optional(),
})

const signalsSchema = z.object({
  /** Notes from this day on become signals automatically. */
  since: z.string(),
  /** The last day that the diary covered when these signals were created. */
  toldUntil: z.string(),
  /** When each phase last succeeded, or when the dreams were enabled. */
  doneAt: z.record(z.enum(phases), z.number()),
  signals: z.array(signalSchema),
})

export type Signal = z.output<typeof signalSchema>
export type Signals = z.output<typeof signalsSchema>

/** Contains the signals by workspace. The file can be rebuilt from the notes. */
const file = () => statePath("memory", "signals.json")

/** Throws a message for the user if the file is corrupt. */
export function readSignals(workspace: string): Signals {
  try {
    return signalsIn(parseObject(readTextIfExists(file()) ?? "{}"), workspace)
  } catch (error) {
    const reason = error instanceof z.ZodError ? z.prettifyError(error) : (error as Error).message
    throw new Error(`${file()} cannot be read, ${reason}. "Repair Cache" builds it anew from the notes.`)
  }
}

/** Changes the stored signals. `change` can run again if the file changes in the meantime. */
export function editSignals(workspace: string, change: (signals: Signals) => void): Signals {
  let signals!: Signals
  editJsonFile(file(), content => {
    signals = signalsIn(content, workspace)
    change(signals)
    return { ...content, [workspace]: signals }
  })
  return signals
}

const signalsIn = (content: Record<string, unknown>, workspace: string): Signals =>
  Object.hasOwn(content, workspace) ? signalsSchema.parse(content[workspace]) : newSignals(workspace)

/**
 * Returns the data of a workspace without signals. If its diary has entries, earlier signals were lost: notes from the
 * diary's first day on then become signals again, instead of those from today on.
 */
function newSignals(workspace: string): Signals {
  const told = entriesIn(readDiary(workspace).content).flatMap(({ day, isBackfilled }) =>
    isBackfilled || !day ? [] : day,
  )
  const days = told.sort()
  return { since: days[0] ?? today(), toldUntil: days.at(-1) ?? "", doneAt: allDoneNow(), signals: [] }
}

/** Returns the time of each phase as if all had just succeeded. */
export function allDoneNow(): Signals["doneAt"] {
  const now = clockTime()
  return { light: now, rem: now, deep: now }
}

/**
 * Renames the file if it is corrupt, so that the next change creates a new one. Everything important is in the notes.
 */
export function archiveIfCorrupt(workspace: string) {
  try {
    readSignals(workspace)
  } catch (error) {
    log.error(`${(error as Error).message} The file was renamed.`)
    archiveSignals()
  }
}

/** Renames the file, so that the next change creates a new one. */
export function archiveSignals() {
  if (existsSync(file())) renameSync(file(), `${file()}.${clockTime()}`)
}

export function newSignal({ key, path, number, day, text }: MemoryNote): Signal {
  return { key, path, number, day, text, noted: 1, recalled: 0 }
}

/** Returns the signals that the diary doesn't cover yet, without those from before the dreams. */
export const notInDiary = ({ signals, since, toldUntil }: Signals) =>
  signals.filter(
    ({ isDreamt, isGrounded, day }) => !isDreamt && !isGrounded && day >= since && day > toldUntil,
  )

/** Returns how often a note came up again: it was noted again, or recalled. */
export const weightOf = ({ noted, recalled }: Signal) => noted - 1 + recalled

/** Counts the recalled notes. Only the default agent dreams, but agents that share its workspace count as well. */
export function countRecalls(workspace: string, found: MemoryLine[]) {
  const notes = new Map(notesIn(found).map(note => [note.key, note]))
  if (!notes.size || !areDreamsEnabled() || workspace !== dreamer().workspace) return
  editSignals(workspace, ({ signals }) => {
    for (const [key, note] of notes) {
      const known = signals.find(signal => signal.key === key)
      if (known) known.recalled++
      else signals.push({ ...newSignal(note), recalled: 1 })
    }
  })
}
