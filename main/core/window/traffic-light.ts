import { release } from "node:os"
import type { BrowserWindow } from "../../../shell/types.ts"

/** Returns where macOS puts the window buttons, so that they are centred in the title row. */
export function trafficLightPosition(
  sidebarCollapsed: boolean,
  osRelease = release(),
): { x: number; y: number } {
  const darwinMajor = Number.parseInt(osRelease, 10) || 0
  const buttonSize = darwinMajor >= 25 ? 14 : 16
  const offset = Math.floor((28 - buttonSize) / 2)
  return sidebarCollapsed ? { x: 8, y: Math.max(8, offset) } : { x: offset + 1, y: offset }
}

export function placeWindowButtons(window: BrowserWindow, sidebarCollapsed: boolean): void {
  if (process.platform !== "darwin" || window.isDestroyed()) return
  window.setWindowButtonPosition(trafficLightPosition(sidebarCollapsed))
}
