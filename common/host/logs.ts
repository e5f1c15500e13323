export interface LogFileInfo {
  name: string
  path: string
  size: number
  /** ISO time. */
  modified: string
}

export interface LogsActions {
  /** The end of the file that is written now. */
  recent(payload?: { tailLines?: number }): { content: string }
  /** The lines held in memory. */
  memory(payload?: { count?: number }): string[]
  dir(): { dir: string | null }
  filePath(): { path: string | null }
  listFiles(): { files: LogFileInfo[] }
  readFile(payload: { path: string; tailLines?: number }): { content: string }
}
