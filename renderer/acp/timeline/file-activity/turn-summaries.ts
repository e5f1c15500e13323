import { countLineChanges } from "../../../files/line-changes.ts"
import type { AcpFileActivity, FileAction, FileChangeActivity, TurnFileSummary } from "./types.ts"

type Summaries = AcpFileActivity["turnSummariesByTurnId"]

/** Summarises by turn what happened to each file. A turn without new changes keeps its list, the same object. */
export function summarizeTurns(activities: readonly FileChangeActivity[], before: Summaries): Summaries {
  const turns = Map.groupBy(activities, activity => activity.turnId)
  return new Map(
    [...turns].map(([turnId, changes]) => {
      const known = before.get(turnId)
      const isSame = known && isMadeOf(known, changes)
      return [turnId, isSame ? known : summarize(turnId, changes)]
    }),
  )
}

function isMadeOf(summaries: readonly TurnFileSummary[], changes: readonly FileChangeActivity[]): boolean {
  const known = new Set(summaries.flatMap(summary => summary.activities))
  return known.size === changes.length && changes.every(change => known.has(change))
}

const summarize = (turnId: string, changes: readonly FileChangeActivity[]): TurnFileSummary[] =>
  [...Map.groupBy(changes, change => change.relativePath)].map(([relativePath, activities]) => ({
    turnId,
    relativePath,
    action: activities.map(({ action }) => action).reduce(mergeActions),
    activities,
    ...countLines(activities),
  }))

function mergeActions(before: FileAction, next: FileAction): FileAction {
  return next === "modified" && before === "created" ? "created" : next
}

/** Caches the changed lines of each fragment. */
const lineCounts = new WeakMap<FileChangeActivity, ReturnType<typeof countLineChanges>[]>()

function countLines(activities: readonly FileChangeActivity[]): Pick<TurnFileSummary, "added" | "removed"> {
  const counts = activities.flatMap(activity => {
    const lines =
      lineCounts.get(activity) ??
      activity.fragments.map(({ oldText, newText }) => countLineChanges(oldText, newText))
    lineCounts.set(activity, lines)
    return lines
  })
  if (counts.length === 0) return { added: null, removed: null }
  const sum = (key: "added" | "removed") => counts.reduce((total, count) => total + count[key], 0)
  return { added: sum("added"), removed: sum("removed") }
}
