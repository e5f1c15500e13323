import type { FilesActions } from "../../../common/host/files.ts"

/** What the user attached since the application started, by staging id. Nothing is ever removed. */
export interface StagedAttachments {
  /** `displayPath` is where the user took the file from. */
  register(stagingId: string, canonicalPath: string, displayPath?: string): void
  /** The real path of the staged copy; null for a folder, which is not copied. */
  get(stagingId: string): string | null
  getDisplayPath(stagingId: string): string | null

  registerFolder(stagingId: string, path: string): void
  /** The folder's path as it was attached. */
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

/** The way to the files that a chat's transcript names, open as long as that chat is. No operation throws. */
export type AttachmentAccess = {
  [Action in AttachmentAction]: (
    ...payload: Parameters<FilesActions[Action]>
  ) => Promise<ReturnType<FilesActions[Action]>>
}
