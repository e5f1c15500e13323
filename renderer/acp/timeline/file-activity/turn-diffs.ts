import type { PatchFragment } from "./apply-patch.ts"
import type { FileChangeActivity } from "./types.ts"

/** A turn's changes to one file, joined into one text before and one after. */
export interface TurnFileDiff {
  turnId: string
  activities: readonly FileChangeActivity[]
  /** The sequence of the first activity. */
  sequence: number
  /** Null when no text is known. */
  diff: TurnDiff | null
}

interface TurnDiff extends PatchFragment {
  /**
   * Whether the texts are the whole file, because the turn wrote it. The line numbers of other passages are unknown.
   */
  isWhole: boolean
}

/** Joins the activities of one file by turn. */
export const groupFileActivityByTurn = (activities: readonly FileChangeActivity[]): TurnFileDiff[] =>
  [...Map.groupBy(activities, activity => activity.turnId)].map(([turnId, changes]) => ({
    turnId,
    activities: changes,
    sequence: changes[0]!.sequence,
    diff: diffOf(changes),
  }))

function diffOf(changes: readonly FileChangeActivity[]): TurnDiff | null {
  const seen: PatchFragment[] = []
  let passages: TurnDiff[] = []
  for (const { action, toolName, fragments } of changes) {
    for (const fragment of fragments) {
      const { oldText, newText } = fragment
      if (seen.some(other => other.oldText === oldText && other.newText === newText)) continue
      seen.push(fragment)
      const isWhole = toolName === "write" || (action === "created" && oldText === "")
      passages = isWhole ? applyWrite(passages, fragment) : applyEdit(passages, fragment)
    }
  }
  if (passages.length === 0) return null
  return {
    oldText: passages.map(passage => passage.oldText).join("\n\n"),
    newText: passages.map(passage => passage.newText).join("\n\n"),
    isWhole: passages.every(passage => passage.isWhole),
  }
}

function applyWrite(passages: readonly TurnDiff[], { oldText, newText }: PatchFragment): TurnDiff[] {
  const whole = passages.find(({ isWhole }) => isWhole)
  return moveToEnd(passages, whole, { oldText: whole?.oldText ?? oldText, newText, isWhole: true })
}

/**
 * Applies an edit to the file that the turn has written, or to the result of an earlier edit. Any other edit becomes a
 * passage of its own.
 */
function applyEdit(passages: readonly TurnDiff[], { oldText, newText }: PatchFragment): TurnDiff[] {
  for (const passage of passages.toReversed()) {
    const text = passage.isWhole ? replaceOnly(passage.newText, oldText, newText) : undefined
    if (text !== undefined) return moveToEnd(passages, passage, { ...passage, newText: text })
  }
  const before = passages.findLast(passage => passage.newText === oldText)
  if (before) return passages.map(passage => (passage === before ? { ...passage, newText } : passage))
  return [...passages, { oldText, newText, isWhole: false }]
}

const moveToEnd = (passages: readonly TurnDiff[], old: TurnDiff | undefined, passage: TurnDiff) => [
  ...passages.filter(other => other !== old),
  passage,
]

/** Returns undefined if the passage is missing or occurs several times. */
function replaceOnly(text: string, passage: string, by: string): string | undefined {
  if (text === passage) return by
  const at = text.indexOf(passage)
  if (passage === "" || at < 0 || text.indexOf(passage, at + 1) >= 0) return undefined
  return text.slice(0, at) + by + text.slice(at + passage.length)
}
