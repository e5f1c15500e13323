export interface ShellActions {
  openExternal(payload: { url: string }): void
  showItemInFolder(payload: { path: string }): void
  /** Answers "" or what went wrong. */
  openPath(payload: { path: string }): string
}
