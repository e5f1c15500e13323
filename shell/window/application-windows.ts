import type { BrowserWindow } from "../types.ts"
import type { Overlays } from "./overlays.ts"
import type { WebContents } from "./web-contents.ts"

/** A window as the rest of the shell sees it. */
export interface ShellWindow extends BrowserWindow {
  readonly webContents: WebContents
  readonly overlays: Overlays
  toggleFullScreen(): void
  /** Asks the application whether the window may close, without closing it. */
  agreesToClose(): boolean
  /** To be called before the browser ends with the application. */
  expectEnd(): void
  /** Whether its page has been painted and is still there. */
  isReady(): boolean
}

/** The application's windows that are not closed for good, without those that the shell opens for its own dialogs. */
export const applicationWindows = new Set<ShellWindow>()

let allWindowsClosed = () => {}

export function onAllWindowsClosed(listener: () => void): void {
  allWindowsClosed = listener
}

export function forgetWindow(window: ShellWindow): void {
  if (applicationWindows.delete(window) && !applicationWindows.size) allWindowsClosed()
}

/** Asks all windows before the application quits. Returns false if one of them refuses. */
export function askWindowsToClose(): boolean {
  const windows = [...applicationWindows]
  if (!windows.every(window => window.agreesToClose())) return false
  for (const window of windows) window.expectEnd()
  return true
}
