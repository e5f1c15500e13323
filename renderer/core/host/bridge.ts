import type { DesktopBridge, HostBridge } from "../../../common/bridge.ts"

declare global {
  /** Both fields are undefined if the page runs outside of the application's window. */
  interface Window {
    readonly tessro?: HostBridge
    readonly desktopBridge?: DesktopBridge
  }
}
