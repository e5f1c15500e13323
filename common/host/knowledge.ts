/** The folder of notes, and everything that lies in it. */
interface InVault {
  success: true
  /** The vault's absolute path. */
  root: string
}

/** A note or folder. `relPath` begins with the name of the local or of the cloud root. */
export interface KnowledgeEntry {
  name: string
  relPath: string
  /** Empty for the cloud root. */
  absPath: string
  isDir: boolean
  /** Notes only. */
  size?: number
  /** When it was created and changed, in epoch milliseconds. */
  ctime: number
  mtime: number
  /** Folders only. */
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
  /** What isn't UTF-8 has been read with gaps, and would be stored with them. */
  readOnly: boolean
  size: number
  mtime: number
}

type NotePlace = InVault & { relPath: string; absPath: string }

/** What an action fails with, as the message of its error. A failure of the file system has the system's message. */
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
  /** Writes a new note, under a free name. Answers that name. */
  ingest(payload: { title: string; content: string; category?: string }): NotePlace
  search(payload: { query: string }): InVault & { results: KnowledgeMatch[] }
  /**
   * Many queries with one look at each note, for what is in the texts and in the paths below the root. Answers a list for
   * each query, in their order.
   */
  searchAll(payload: { queries: string[] }): InVault & { results: KnowledgeMatch[][] }
}
