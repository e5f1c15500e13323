/** A file inside a chat's workspace. */
export interface WorkspaceFileRef {
  workspaceRoot: string
  relativePath: string
}

/** A file that a chat's transcript refers to. The main process resolves it only while that chat is shown. */
export interface AttachmentFileRef {
  sessionKey: string
  generation: number
  /** A path, a "file:" or web URL, or the gateway's URL of a file that it has sent. */
  uri: string
  stagingId?: string
  transcriptMessageId?: string
}

/** A copy of an attachment, made when the user attaches it. A folder isn't copied: `stagedPath` is its own path. */
export interface StagedAttachment {
  id: string
  fileName: string
  mimeType: string
  fileSize: number
  stagedPath: string
  /** A data URL. Null if the file is no image. */
  preview: string | null
}

/** A staged file, as the page sends it with a prompt. */
export interface ChatMediaItem {
  filePath: string
  fileName: string
  mimeType: string
  stagingId?: string
}

export interface FileTreeNode {
  name: string
  /** Relative to the root of the tree, with forward slashes. Empty for the root itself. */
  relPath: string
  absPath: string
  isDir: boolean
  size?: number
  /** Epoch milliseconds. */
  mtime?: number
  /** Folders only. */
  children?: FileTreeNode[]
}
