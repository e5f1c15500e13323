import type { AttachmentFileRef, WorkspaceFileRef } from "../../common/file-refs.ts"
import type { FileBaseline } from "../chat-state/types.ts"
import type { ContentKind } from "./file-types.ts"

/** A file to look at, or one that an agent changed. Without a reference, `filePath` is its path on disk. */
export interface PreviewFile {
  /** The path as it was given; within a workspace, relative to it; for an attachment, its name. */
  filePath: string
  fileName: string
  /** With its leading dot. */
  ext: string
  mimeType: string
  contentType: ContentKind
  size?: number
  action?: "created" | "modified"
  /** The whole text that a tool wrote. */
  fullContent?: string
  /** The passages that tools replaced, in the order of the calls. */
  edits?: readonly FileEdit[]
  /** The file as it was before the turn. */
  baseline?: FileBaseline
  /** The last message that touched the file. */
  lastSeenIndex?: number
  attachmentFileRef?: AttachmentFileRef
  workspaceFileRef?: WorkspaceFileRef
}

/** Such a file can be edited, and shown in its folder. */
export const isNamedByPath = ({ attachmentFileRef, workspaceFileRef }: PreviewFile): boolean =>
  !attachmentFileRef && !workspaceFileRef

/** Nothing for an attachment, which only the chat can reach. */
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

/** Two records with the same key name the same file. */
export function previewFileKey({ filePath, attachmentFileRef: file, workspaceFileRef }: PreviewFile): string {
  return JSON.stringify([
    filePath,
    file && [file.sessionKey, file.generation, file.uri, file.stagingId, file.transcriptMessageId],
    workspaceFileRef && [workspaceFileRef.workspaceRoot, workspaceFileRef.relativePath],
  ])
}
