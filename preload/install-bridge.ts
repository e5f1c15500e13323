import type { HostBridge } from "../common/bridge.ts"
import type { HostResponse } from "../common/host-api.ts"
import { hostInvokeChannel } from "../common/ipc-channels.ts"
import type { PreloadShell } from "../shell/types.ts"
import { createDesktopBridge } from "./desktop-bridge.ts"
import { freezeDeep } from "./freeze-deep.ts"

/**
 * Gives the page its only two ways to the main process. The page's own scripts can access both, so they are frozen: no
 * script can replace their functions.
 */
export function installBridge(shell: PreloadShell): void {
  const hostBridge: HostBridge = {
    hostInvoke: request => shell.ipcRenderer.invoke(hostInvokeChannel, request) as Promise<HostResponse>,
  }
  shell.contextBridge.exposeInMainWorld("tessro", freezeDeep(hostBridge))
  shell.contextBridge.exposeInMainWorld("desktopBridge", freezeDeep(createDesktopBridge(shell)))
}
