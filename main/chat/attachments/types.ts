import type { FilesActions } from "../../../common/host/files.ts"

/** What the user has attached since the application started, by staging id. Entries are never removed. */
export interface StagedAttachments {
  /** `displayPath` is the path of the original. */
  register(stagingId: string, canonicalPath: string, displayPath?: string): void
  /** Returns the real path of the staged copy, or null for a folder, which isn't copied. */
  get(stagingId: string): string | null
  getDisplayPath(stagingId: string): string | null

  registerFolder(stagingId: string, path: string): void
  /** Returns the folder's path as it was attached. */
  getFolder(stagingId: string): string | null
}

type AttachmentAction =
  | "resolveAttachment"
  | "readAttachmentText"
  | "readAttachmentBinary"
  | "openAttachment"
  | "listAttachmentOpenHandlers"
  | "openAttachmentWith"
  | "revealAttachment"

/** Access to the files that a chat's transcript names, as long as the chat is shown. No action rejects. */
export type AttachmentAccess = {
  [Action in AttachmentAction]: (
    ...payload: Parameters<FilesActions[Action]>
  ) => Promise<ReturnType<FilesActions[Action]>>
}
