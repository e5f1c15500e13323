import type { DesktopBridge, HostBridge } from "../../../common/bridge.ts"

declare global {
  /** Missing when the page runs outside the application's window. */
  interface Window {
    readonly tessro?: HostBridge
    readonly desktopBridge?: DesktopBridge
  }
}
