export type FileAction = "created" | "modified" | "deleted"

/** A passage that was replaced. A new file is one whose old text is empty. */
export interface ChangeFragment {
  oldText: string
  newText: string
  /** Counted over all fragments of the chat. */
  sequence: number
}

/** What one tool call did to one file. */
export interface FileChangeActivity {
  /** From the workspace's root, with slashes. */
  relativePath: string
  action: FileAction
  /** None for a deletion. */
  fragments: readonly ChangeFragment[]
  turnId: string
  toolCallId: string
  toolName: string
  /** Its place among all activities of the chat. */
  sequence: number
}

/** What one turn did to one file. */
export interface TurnFileSummary {
  turnId: string
  relativePath: string
  action: FileAction
  activities: readonly FileChangeActivity[]
  /** Lines; null when no text is known. */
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
  /** One for each file. */
  fileGroups: readonly FileActivityGroup[]
  uniqueFileCount: number
}
