/** Part of most responses about notes. They are in a folder that is called the vault. */
interface InVault {
  success: true
  /** The absolute path of the vault. */
  root: string
}

/** A note or folder. `relPath` begins with the name of the local or the cloud root. */
export interface KnowledgeEntry {
  name: string
  relPath: string
  /** Empty for the cloud root. */
  absPath: string
  isDir: boolean
  /** Bytes. Only notes have it. */
  size?: number
  /** Epoch milliseconds. When the file was created (not the last change of its metadata), and when last written. */
  ctime: number
  mtime: number
  /** Only folders have it. */
  children?: KnowledgeEntry[]
}

export interface KnowledgeMatch {
  relPath: string
  title: string
  excerpt: string
  mtime: number
}

export interface KnowledgeNote {
  relPath: string
  absPath: string
  content: string
  /** True unless the note is in UTF-8. Its encoding was guessed, so storing it could damage characters. */
  readOnly: boolean
  size: number
  mtime: number
}

type NotePlace = InVault & { relPath: string; absPath: string }

/**
 * The codes with which an action rejects, as the error's message. Errors of the file system have the system's message.
 */
export type KnowledgeError =
  | "invalidPath"
  | "outsideVault"
  | "cloudKnowledgeUnsupported"
  | "invalidNote"
  | "invalidContent"
  | "invalidTitle"
  | "tooLarge"

export interface KnowledgeActions {
  vault(): InVault
  tree(): InVault & { entries: KnowledgeEntry[] }
  read(payload: { relPath: string }): InVault & KnowledgeNote
  write(payload: { relPath: string; content: string }): NotePlace
  delete(payload: { relPath: string }): { success: true }
  /** Creates a note under a name that isn't taken, and returns its path. */
  ingest(payload: { title: string; content: string; category?: string }): NotePlace
  search(payload: { query: string }): InVault & { results: KnowledgeMatch[] }
  /**
   * Returns the matches of each query, in the order of the queries. Reads each note at most once. A query is looked for
   * in the notes and in their paths, without the name of the root.
   */
  searchAll(payload: { queries: string[] }): InVault & { results: KnowledgeMatch[][] }
}
