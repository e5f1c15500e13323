import { Change, diff } from "@codemirror/merge"
import { diffLines } from "diff"

const config = { scanLimit: 500 }
/**
 * Characters. From this length on, the editor's own comparison gives up early: it returns one change from the first
 * difference to the last.
 */
const maxChangeLength = 16_000
/** Changed lines. With more of them, a text counts as replaced as a whole, since comparing it would take long. */
const maxEditLength = 1500

export const compareTexts = (before: string, after: string): readonly Change[] =>
  diff(before, after, config).flatMap(change => {
    const { fromA, toA, fromB, toB } = change
    if (Math.min(toA - fromA, toB - fromB) < maxChangeLength) return change
    return compareLines(before.slice(fromA, toA), after.slice(fromB, toB)).map(part =>
      move(part, fromA, fromB),
    )
  })

/** Compares the lines first, then the text within the changed lines. */
function compareLines(before: string, after: string): readonly Change[] {
  const parts = diffLines(before, after, { maxEditLength })
  if (!parts) return [new Change(0, before.length, 0, after.length)]
  const changes: Change[] = []
  let [fromA, toA, fromB, toB] = [0, 0, 0, 0]
  for (const { value, added, removed } of [...parts, { value: "", added: false, removed: false }]) {
    if (added) toB += value.length
    else if (removed) toA += value.length
    else {
      const within = diff(before.slice(fromA, toA), after.slice(fromB, toB), config)
      for (const change of within) changes.push(move(change, fromA, fromB))
      fromA = toA += value.length
      fromB = toB += value.length
    }
  }
  return changes
}

const move = ({ fromA, toA, fromB, toB }: Change, byA: number, byB: number) =>
  new Change(fromA + byA, toA + byA, fromB + byB, toB + byB)
