import type { HostService } from "../../../common/host-api.ts"
import { getMainWindow } from "../../core/window/main-window.ts"
import { placeWindowButtons } from "../../core/window/traffic-light.ts"

export function createWindowHostService(): HostService<"window"> {
  return {
    syncTrafficLightPosition(payload) {
      const window = getMainWindow()
      if (window) placeWindowButtons(window, Boolean(payload?.sidebarCollapsed))
    },
    minimize: () => getMainWindow()?.minimize(),
    maximize() {
      const window = getMainWindow()
      if (window?.isMaximized()) window.unmaximize()
      else window?.maximize()
    },
    close: () => getMainWindow()?.close(),
    isMaximized: () => getMainWindow()?.isMaximized() ?? false,
  }
}
