import type { BrowserWindow } from "./browser-window.ts"

/** All windows that are not closed for good. */
export const openWindows = new Set<BrowserWindow>()

let allWindowsClosed = () => {}

export function onAllWindowsClosed(listener: () => void): void {
  allWindowsClosed = listener
}

export function forgetWindow(window: BrowserWindow): void {
  if (openWindows.delete(window) && !openWindows.size) allWindowsClosed()
}

/** Before the application quits; a window that refuses holds it back. */
export function askWindowsToClose(): boolean {
  const windows = [...openWindows]
  if (!windows.every(window => window.agreesToClose())) return false
  for (const window of windows) window.expectEnd()
  return true
}
