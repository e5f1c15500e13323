import type { Menu, NativeImage } from "../types.ts"

/** What the desktop's tray needs to know of an icon, and to call for a click. */
export interface TrayIcon {
  readonly image: NativeImage
  readonly toolTip: string
  readonly menu: Menu
  activate(): void
}
