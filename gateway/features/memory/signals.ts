import { existsSync, renameSync } from "node:fs"
import { z } from "zod"
import { parseObject } from "../../config/parse.ts"
import { editJsonFile, readText } from "../../core/files/edit-json-file.ts"
import { log } from "../../core/log.ts"
import { statePath } from "../../core/paths.ts"
import { clockTime } from "../cron/clock.ts"
import { entriesIn } from "./diary.ts"
import { readDiary } from "./diary-file.ts"
import { dreamer, isDreaming } from "./dreamer.ts"
import { type Line, type Note, notesIn } from "./lines.ts"
import { today } from "./paths.ts"
import { phases } from "./phases.ts"

/** A line of the notes that may be worth keeping for good. */
const signalSchema = z.object({
  key: z.string(),
  /** Where it was noted last. */
  path: z.string(),
  number: z.number(),
  day: z.string(),
  text: z.string(),
  /** How often it stands in the notes. */
  noted: z.number(),
  recalled: z.number(),
  /** It comes from a day before the dreams began. */
  isGrounded: z.boolean().optional(),
  /** The diary tells of it. */
  isDreamt: z.boolean().optional(),
  /** Since when it stands in MEMORY.md. */
  promotedAt: z.number().optional(),
})

const signalsSchema = z.object({
  /** What was noted from this day on is taken in by itself. */
  since: z.string(),
  /** The diary told of what was noted up to this day before the file was made. */
  toldUntil: z.string(),
  /** When each kind of dream was last dreamt, or the dreams were switched on. */
  doneAt: z.record(z.enum(phases), z.number()),
  signals: z.array(signalSchema),
})

export type Signal = z.output<typeof signalSchema>
export type Signals = z.output<typeof signalsSchema>

/** By workspace. The notes are what counts: all this can be made anew from them. */
const file = () => statePath("memory", "signals.json")

/** Throws, with a sentence for the user, when the file is damaged. */
export function readSignals(workspace: string): Signals {
  try {
    return signalsIn(parseObject(readText(file()) ?? "{}"), workspace)
  } catch (error) {
    const reason = error instanceof z.ZodError ? z.prettifyError(error) : (error as Error).message
    throw new Error(`${file()} cannot be read, ${reason}. "Repair Cache" builds it anew from the notes.`)
  }
}

/** The change is made at once, on what stands there now. */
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

/** Where the diary tells of days, their lines were taken in before. */
function newSignals(workspace: string): Signals {
  const told = entriesIn(readDiary(workspace).content).flatMap(({ day, isBackfilled }) =>
    isBackfilled || !day ? [] : day,
  )
  const days = told.sort()
  return { since: days[0] ?? today(), toldUntil: days.at(-1) ?? "", doneAt: beginNow(), signals: [] }
}

export function beginNow(): Signals["doneAt"] {
  const now = clockTime()
  return { light: now, rem: now, deep: now }
}

/** A damaged file is put aside: the notes hold what matters. */
export function mendSignals(workspace: string) {
  try {
    readSignals(workspace)
  } catch (error) {
    log.error(`${(error as Error).message} It was put aside.`)
    archiveSignals()
  }
}

/** The next change begins anew. */
export function archiveSignals() {
  if (existsSync(file())) renameSync(file(), `${file()}.${clockTime()}`)
}

export function newSignal({ key, path, number, day, text }: Note): Signal {
  return { key, path, number, day, text, noted: 1, recalled: 0 }
}

/** Noted since the dreams began, and not yet told in the diary. */
export const untold = ({ signals, since, toldUntil }: Signals) =>
  signals.filter(
    ({ isDreamt, isGrounded, day }) => !isDreamt && !isGrounded && day >= since && day > toldUntil,
  )

/** How often a line came up again after it was first noted. */
export const weightOf = ({ noted, recalled }: Signal) => noted - 1 + recalled

/** Only the default agent dreams, but others can share its notes. */
export function countRecalls(workspace: string, found: Line[]) {
  const notes = new Map(notesIn(found).map(note => [note.key, note]))
  if (!notes.size || !isDreaming() || workspace !== dreamer().workspace) return
  editSignals(workspace, ({ signals }) => {
    for (const [key, note] of notes) {
      const known = signals.find(signal => signal.key === key)
      if (known) known.recalled++
      else signals.push({ ...newSignal(note), recalled: 1 })
    }
  })
}
