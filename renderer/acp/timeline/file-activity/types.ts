export type FileAction = "created" | "modified" | "deleted"

/** A replaced passage. In a new file, the old text is empty. */
export interface ChangeFragment {
  oldText: string
  newText: string
  /** The position among all fragments of the chat. */
  sequence: number
}

/** What one tool call did to one file. */
export interface FileChangeActivity {
  /** Relative to the workspace's root, with slashes. */
  relativePath: string
  action: FileAction
  /** Empty for a deletion. */
  fragments: readonly ChangeFragment[]
  turnId: string
  toolCallId: string
  toolName: string
  /** The position among all activities of the chat. */
  sequence: number
}

/** What one turn did to one file. */
export interface TurnFileSummary {
  turnId: string
  relativePath: string
  action: FileAction
  activities: readonly FileChangeActivity[]
  /** Lines. Null if no text is known. */
  added: number | null
  removed: number | null
}

export interface FileActivityGroup {
  relativePath: string
  activities: readonly FileChangeActivity[]
}

/** The files that an agent changed in a chat. */
export interface AcpFileActivity {
  activities: readonly FileChangeActivity[]
  turnSummariesByTurnId: ReadonlyMap<string, readonly TurnFileSummary[]>
  fileGroups: readonly FileActivityGroup[]
  uniqueFileCount: number
}
