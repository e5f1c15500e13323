export interface ShellActions {
  openExternal(payload: { url: string }): void
  showItemInFolder(payload: { path: string }): void
  /** Returns "" or an error message. */
  openPath(payload: { path: string }): string
}
