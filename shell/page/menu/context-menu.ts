import { listenLast } from "../last-listener.ts"
import type { ContextMenuCall } from "../messages.ts"

/**
 * The browser's own menu would offer to go back, to print or to search the web. Text gets one of the shell's;
 * where that can't be drawn, in a frame, the browser's is better than none.
 */
export function watchContextMenu(call?: (call: ContextMenuCall) => void): void {
  listenLast("contextmenu", event => {
    if (event.defaultPrevented) return
    const [target] = event.composedPath()
    const isEditable = target instanceof Element && target.matches(":read-write")
    // Of a field too, if the focus is there.
    const hasSelection = String(getSelection()) !== ""
    const concernsText = isEditable || hasSelection
    if (call || !concernsText) event.preventDefault()
    if (concernsText) call?.({ x: event.clientX, y: event.clientY, isEditable, hasSelection })
  })
}
