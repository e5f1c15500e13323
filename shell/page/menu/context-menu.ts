import { listenLast } from "../last-listener.ts"
import type { ContextMenuCall } from "../messages.ts"

/**
 * Suppresses the browser's context menu, which would offer to go back, to print or to search the web. For text, `call`
 * requests one of the shell's. A frame can't show that, so text there keeps the browser's menu.
 */
export function watchContextMenu(call?: (call: ContextMenuCall) => void): void {
  listenLast("contextmenu", event => {
    if (event.defaultPrevented) return
    const [target] = event.composedPath()
    const isEditable = target instanceof Element && target.matches(":read-write")
    // Includes the selection in a text field if that has the focus.
    const hasSelection = String(getSelection()) !== ""
    const concernsText = isEditable || hasSelection
    if (call || !concernsText) event.preventDefault()
    if (concernsText) call?.({ x: event.clientX, y: event.clientY, isEditable, hasSelection })
  })
}
