import type { PreloadShell } from "../types.ts"
import { fetchLarge } from "./fetch-large.ts"
import { FilePaths } from "./file-paths.ts"
import { defineGuestElement } from "./guest-element.ts"
import { restrictPage } from "./guest-page.ts"
import type { BridgeMessage, BridgePort, PageMessage, ScriptStart } from "./messages.ts"
import { replaceWindowOpen, requestWindow } from "./new-windows.ts"
import { PageBridge } from "./page-bridge.ts"

/** Installs the shell's part of a page in the world of the page's own scripts. A page in a frame has no bridge. */
export function startPageWorld(start: ScriptStart, installBridge: (shell: PreloadShell) => void): void {
  if (window !== window.top) {
    if (start.isGuest) restrictPage()
    replaceWindowOpen(requestWindow)
    return
  }
  const post = (message: BridgeMessage) => start.post(JSON.stringify(message))
  replaceWindowOpen(url => post({ kind: "address", url }))

  const bridge = new PageBridge(post)
  const files = new FilePaths(id => post({ kind: "files", id }))
  const receive = (messages: PageMessage[]) => {
    for (const message of messages) {
      if (message.kind === "paths") files.receive(message.id, message.paths)
      else bridge.receive(message)
    }
  }
  const port: BridgePort = {
    receive: messages => receive(JSON.parse(messages)),
    async receiveLarge(id, size) {
      const messages = JSON.parse(new TextDecoder().decode(await fetchLarge(id, 0, size)))
      // A large response gives the page much to do. In a task of its own, it lets key events come first.
      await scheduler.postTask(() => receive(messages)).catch(reportError)
    },
    takeLarge: id => bridge.takeLarge(id),
    takeFiles: files.takeFiles,
    takeGuest: defineGuestElement(post),
  }
  offerOnce(start.portName, port)
  installBridge({
    ipcRenderer: bridge.ipcRenderer,
    contextBridge: {
      exposeInMainWorld: (name, api) => Object.defineProperty(window, name, { value: api, enumerable: true }),
    },
    webUtils: { getPathForFile: files.pathOf },
    platform: start.platform,
    env: start.env,
  })
  post({ kind: "ready" })
}

/** Defines a global variable that can be read only once: by the main process, as soon as the page is ready. */
function offerOnce(name: string, port: BridgePort): void {
  Object.defineProperty(window, name, {
    configurable: true,
    get() {
      delete (window as unknown as Record<string, unknown>)[name]
      return port
    },
  })
}
