import type { DesktopBridge, EventListener } from "../common/bridge.ts"
import { pageServerVariable } from "../common/dev-server.ts"
import { legacyInvokeChannels } from "../common/legacy-ipc-channels.ts"
import type { PreloadShell } from "../shell/types.ts"
import { isAllowedEventChannel } from "./event-filter.ts"

export function createDesktopBridge({ ipcRenderer, webUtils, platform, env }: PreloadShell): DesktopBridge {
  return {
    ipc: {
      invoke(channel, ...args) {
        check(channel, legacyInvokeChannels.includes(channel))
        return ipcRenderer.invoke(channel, ...args)
      },
      on(channel, listener) {
        check(channel, isAllowedEventChannel(channel))
        const wrapper = withoutEvent(listener)
        ipcRenderer.on(channel, wrapper)
        return () => ipcRenderer.removeListener(channel, wrapper)
      },
      once(channel, listener) {
        check(channel, isAllowedEventChannel(channel))
        ipcRenderer.once(channel, withoutEvent(listener))
      },
      // Doesn't end a subscription by `on` or `once`, which have registered a wrapper in place of the listener. The
      // function that `on` returns does.
      off(channel, listener) {
        if (listener) ipcRenderer.removeListener(channel, listener)
        else ipcRenderer.removeAllListeners(channel)
      },
    },
    openExternal: url => ipcRenderer.invoke("shell:openExternal", url),
    getPathForFile: file => webUtils.getPathForFile(file),
    platform,
    isDev: env.NODE_ENV === "development" || Boolean(env[pageServerVariable]),
  }
}

function check(channel: string, allowed: boolean): void {
  if (!allowed) throw new Error(`Invalid IPC channel: ${channel}`)
}

/** Hides the shell's own event object from the page. */
function withoutEvent(listener: EventListener) {
  return (_event: unknown, ...args: unknown[]) => listener(...args)
}
