import type { HistoryBucket } from "./history-buckets.ts"

/**
 * What headings and rows can request from the history list. The object never changes, so no row renders again for it.
 */
export interface HistoryActions {
  toggleWorkspace(path: string): void
  toggleBucket(bucket: HistoryBucket): void
  rename(sessionKey: string): void
  /** Does nothing if another chat is being renamed by now. */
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
