import type { HistoryBucket } from "./age.ts"

/** What a heading or a row of the history list can ask of the list. The object never changes, so rows keep still. */
export interface HistoryActions {
  toggleWorkspace(path: string): void
  toggleBucket(bucket: HistoryBucket): void
  rename(sessionKey: string): void
  /** Nothing happens when another chat is being renamed by now. */
  endRenaming(sessionKey: string): void
  askToDeleteSession(session: SessionToDelete): void
  askToDeleteWorkspace(workspace: WorkspaceToDelete): void
}

export interface SessionToDelete {
  key: string
  label: string
}

export interface WorkspaceToDelete {
  path: string
  label: string
}
