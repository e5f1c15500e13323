import { existsSync } from "node:fs"
import { resolve } from "node:path"
import type { DesktopShell } from "../types.ts"
import { openWithDesktop } from "./open-with-desktop.ts"
import { showInFolder } from "./show-in-folder.ts"

export const shell: DesktopShell = {
  async openExternal(url) {
    const address = URL.parse(url)
    if (!address) throw new Error(`${url} is not an address that can be opened.`)
    await openWithDesktop(address.href)
  },

  async openPath(path) {
    const absolute = resolve(path)
    if (!existsSync(absolute)) return `${path} does not exist.`
    return openWithDesktop(absolute).then(
      () => "",
      (error: Error) => error.message,
    )
  },

  showItemInFolder(path) {
    showInFolder(path).catch(error => console.warn("The folder could not be shown:", error.message))
  },
}
