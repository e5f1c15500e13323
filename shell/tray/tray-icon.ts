import type { Menu, NativeImage } from "../types.ts"

/** What the desktop's tray shows of an icon, and tells it. */
export interface TrayIcon {
  readonly image: NativeImage
  readonly toolTip: string
  readonly menu: Menu
  activate(): void
}
