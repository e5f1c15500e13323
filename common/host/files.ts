import type { AttachmentFileRef, FileTreeNode, StagedAttachment, WorkspaceFileRef } from "../file-refs.ts"

/**
 * `error` is a code ("outsideSandbox", "notFound", "notDirectory", "notFile", "tooLarge", "binary", "readOnlyRoot",
 * "invalidContent", "unsupportedPlatform", "operationFailed", for attachments also "invalidReference" and others) or,
 * for the actions that take a `path`, the system's error message.
 */
export interface FileFailure {
  ok: false
  error: string
  /** Bytes. Set if the file is too large, or isn't text. */
  size?: number
}

export type TextFile =
  { ok: true; content: string; mimeType: string; size: number; readOnly: boolean } | FileFailure
export type BinaryFile =
  { ok: true; data: Uint8Array; mimeType: string; size: number; readOnly: boolean } | FileFailure
export type FileStatus =
  | {
      ok: true
      size: number
      /** Epoch milliseconds. */
      mtime: number
      isFile: boolean
      isDir: boolean
      readOnly: boolean
    }
  | FileFailure
export type FileDone = { ok: true } | FileFailure

export interface OpenHandler {
  handlerId: string
  name: string
  iconDataUrl?: string
  isDefault: boolean
}
export type OpenHandlers = { ok: true; platform: string; handlers: OpenHandler[] } | FileFailure

export interface DirEntry {
  name: string
  path: string
  isDir: boolean
  size: number
}

export interface TreeOptions {
  maxDepth?: number
  maxNodes?: number
  includeHidden?: boolean
}

export interface AttachmentRequest {
  ref: AttachmentFileRef
  name?: string
  mimeType?: string
  size?: number
}

export type ResolvedAttachment =
  | {
      ok: true
      /** Identifies the file: other references to it have the same identity. */
      identity: string
      displayName: string
      /** The path of the original, if the attachment is a copy. */
      displayPath?: string
      mimeType: string
      size?: number
      target:
        | { kind: "local"; scope: "staging" | "workspace" | "brantlix-media"; ref: AttachmentFileRef }
        | { kind: "remote"; ref: AttachmentFileRef; url: string }
    }
  | { ok: false; displayName: string; error: string }

export interface FilesActions {
  stagePaths(payload: { filePaths: string[] }): StagedAttachment[]
  stageBuffer(payload: { base64: string; fileName: string; mimeType?: string }): StagedAttachment

  readText(payload: { path: string }): TextFile
  readBinary(payload: { path: string; opts?: { maxBytes?: number } }): BinaryFile
  writeText(payload: { path: string; content: string }): FileDone
  stat(payload: { path: string }): FileStatus
  listDir(payload: { path: string }): { ok: true; entries: DirEntry[] } | FileFailure
  listTree(payload: {
    path: string
    opts?: TreeOptions
  }): { ok: true; root: FileTreeNode; truncated: boolean } | FileFailure

  /** Returns the real paths of both folders. */
  resolveWorkspaceContext(payload: {
    workspaceRoot: string
    executionCwd: string
  }): { ok: true; workspaceRoot: string; executionCwd: string } | FileFailure
  readWorkspaceText(payload: WorkspaceFileRef): TextFile
  readWorkspaceBinary(payload: WorkspaceFileRef & { maxBytes?: number }): BinaryFile
  statWorkspaceFile(payload: WorkspaceFileRef): FileStatus
  listWorkspaceOpenHandlers(payload: WorkspaceFileRef): OpenHandlers
  openWorkspaceWith(payload: { ref: WorkspaceFileRef; handlerId: string }): FileDone
  revealWorkspaceFile(payload: WorkspaceFileRef): FileDone

  resolveAttachment(payload: AttachmentRequest): ResolvedAttachment
  readAttachmentText(payload: AttachmentFileRef): TextFile
  readAttachmentBinary(payload: { ref: AttachmentFileRef; maxBytes?: number }): BinaryFile
  openAttachment(payload: AttachmentFileRef): FileDone
  listAttachmentOpenHandlers(payload: AttachmentFileRef): OpenHandlers
  openAttachmentWith(payload: { ref: AttachmentFileRef; handlerId: string }): FileDone
  revealAttachment(payload: AttachmentFileRef): FileDone
}
