/** A file inside a chat's workspace. */
export interface WorkspaceFileRef {
  workspaceRoot: string
  relativePath: string
}

/** A file that a chat's transcript names. It leads somewhere only while that chat is open. */
export interface AttachmentFileRef {
  sessionKey: string
  generation: number
  /** A path, a "file:" or web address, or the gateway's address of a file that it sent. */
  uri: string
  stagingId?: string
  transcriptMessageId?: string
}

/** The copy of a file that waits to be sent with a prompt. */
export interface StagedAttachment {
  id: string
  fileName: string
  mimeType: string
  fileSize: number
  stagedPath: string
  /** An image as a data URL. */
  preview: string | null
}

/** How a staged file travels with a prompt. */
export interface ChatMediaItem {
  filePath: string
  fileName: string
  mimeType: string
  stagingId?: string
}

export interface FileTreeNode {
  name: string
  /** From the tree's root, with slashes; empty for the root. */
  relPath: string
  absPath: string
  isDir: boolean
  size?: number
  /** Epoch milliseconds. */
  mtime?: number
  /** Folders only. */
  children?: FileTreeNode[]
}
