export interface WindowActions {
  /** Moves the window buttons on macOS beside the sidebar; does nothing elsewhere. */
  syncTrafficLightPosition(payload: { sidebarCollapsed: boolean }): void
  minimize(): void
  /** Restores a window that is maximised. */
  maximize(): void
  close(): void
  isMaximized(): boolean
}
