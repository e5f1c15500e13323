import type { AttachmentFileRef, WorkspaceFileRef } from "../../common/file-refs.ts"
import type { FileBaseline } from "../chat-state/types.ts"
import type { ContentKind } from "./file-types.ts"

/** A file to show, or one that an agent has changed. */
export interface PreviewFile {
  /**
   * The path on the disk, as it was given. With a `workspaceFileRef`, it is relative to the workspace. With an
   * `attachmentFileRef`, it is the attachment's name.
   */
  filePath: string
  fileName: string
  /** With the leading dot. Empty if there is none. */
  ext: string
  mimeType: string
  contentType: ContentKind
  size?: number
  action?: "created" | "modified"
  /** The whole text, if a tool has written the file. */
  fullContent?: string
  /** The passages that tools replaced, in the order of the calls. */
  edits?: readonly FileEdit[]
  /** The file as it was before the turn. */
  baseline?: FileBaseline
  /** The index of the last message whose tools have touched the file. */
  lastSeenIndex?: number
  attachmentFileRef?: AttachmentFileRef
  workspaceFileRef?: WorkspaceFileRef
}

/** Whether a file is identified by its path alone. Such a file can be edited, and shown in its folder. */
export const isNamedByPath = ({ attachmentFileRef, workspaceFileRef }: PreviewFile): boolean =>
  !attachmentFileRef && !workspaceFileRef

/** Returns undefined for an attachment, which can only be accessed through its chat. */
export function pathOnDisk({
  filePath,
  attachmentFileRef,
  workspaceFileRef,
}: PreviewFile): string | undefined {
  if (attachmentFileRef) return undefined
  return workspaceFileRef ? workspacePathOnDisk(workspaceFileRef) : filePath
}

export const workspacePathOnDisk = ({ workspaceRoot, relativePath }: WorkspaceFileRef): string =>
  `${workspaceRoot.replace(/[\\/]+$/, "")}/${relativePath.replace(/^[\\/]+/, "")}`

export interface FileEdit {
  old: string
  new: string
}

/** Identifies a file: all objects that describe it have the same key. */
export function previewFileKey({ filePath, attachmentFileRef: file, workspaceFileRef }: PreviewFile): string {
  return JSON.stringify([
    filePath,
    file && [file.sessionKey, file.generation, file.uri, file.stagingId, file.transcriptMessageId],
    workspaceFileRef && [workspaceFileRef.workspaceRoot, workspaceFileRef.relativePath],
  ])
}
