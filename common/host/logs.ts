export interface LogFileInfo {
  name: string
  path: string
  size: number
  /** ISO time. */
  modified: string
}

export interface LogsActions {
  /** Returns the last lines of the current log file. */
  recent(payload?: { tailLines?: number }): { content: string }
  /** Returns the latest lines, which are also kept in memory. */
  memory(payload?: { count?: number }): string[]
  dir(): { dir: string | null }
  filePath(): { path: string | null }
  listFiles(): { files: LogFileInfo[] }
  readFile(payload: { path: string; tailLines?: number }): { content: string }
}
