export interface WindowActions {
  /** Moves the window's buttons on macOS, whose place depends on the sidebar. Does nothing on other systems. */
  syncTrafficLightPosition(payload: { sidebarCollapsed: boolean }): void
  minimize(): void
  /** Maximises the window, or restores it if it is maximised. */
  maximize(): void
  close(): void
  isMaximized(): boolean
}
