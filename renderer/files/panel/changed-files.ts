import { groupFileActivityByTurn, type TurnFileDiff } from "../../acp/timeline/file-activity/turn-diffs.ts"
import type { FileActivityGroup } from "../../acp/timeline/file-activity/types.ts"
import type { ChangeFocus } from "../artifact-panel-store.ts"

export interface ChangedFile {
  relativePath: string
  /** One for each turn that has touched the file. */
  changes: readonly TurnFileDiff[]
}

export const changedFilesOf = (groups: readonly FileActivityGroup[]): ChangedFile[] =>
  groups.map(({ relativePath, activities }) => ({
    relativePath,
    changes: groupFileActivityByTurn(activities),
  }))

/** Returns the requested change. If it can't be found, returns the same turn's change, or else the file's first one. */
export function findFocusedChange(
  files: readonly ChangedFile[],
  focus: ChangeFocus | null,
): TurnFileDiff | undefined {
  const changes = files.find(file => file.relativePath === focus?.relativePath)?.changes ?? []
  const { activitySequence, turnId } = focus ?? {}
  return (
    changes.find(({ activities }) => activities.some(({ sequence }) => sequence === activitySequence)) ??
    changes.find(change => change.turnId === turnId) ??
    changes[0]
  )
}
