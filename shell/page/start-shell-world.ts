import { blockNavigation, refuseStrayDrops } from "./block-navigation.ts"
import { watchEscape } from "./guest-page.ts"
import { watchShortcuts } from "./keyboard-shortcuts.ts"
import { watchLinks } from "./links.ts"
import { watchContextMenu } from "./menu/context-menu.ts"
import type { OverlayMessage, ScriptStart, ShellMessage } from "./messages.ts"
import { watchWindowRequests } from "./new-windows.ts"
import { createOverlays, overlayFrameName } from "./overlay-stack.ts"
import { watchBackground } from "./page-background.ts"
import { withPopupBlocker } from "./popup-blocker.ts"
import { watchWindowState } from "./window-state.ts"

/** Watches a frame for what concerns the window, from an isolated world that the page's scripts can't access. */
export function startShellWorld(start: ScriptStart): void {
  if (window.name === overlayFrameName) {
    watchShortcuts(() => {})
    return
  }
  const post = (message: ShellMessage) => start.post(JSON.stringify(message))
  const open = (url: string) => post({ kind: "address", url })
  watchShortcuts(input => post({ kind: "key", input }))
  refuseStrayDrops()
  if (window !== window.top) {
    const openOnce = withPopupBlocker(open)
    watchLinks(openOnce)
    watchWindowRequests(openOnce)
    watchContextMenu()
    if (start.isGuest) watchEscape(() => post({ kind: "escape" }))
    return
  }

  watchLinks(open)
  watchContextMenu(call => post({ kind: "context-menu", call }))
  blockNavigation(open)
  watchWindowState(state => post({ kind: "state", ...state }))
  watchBackground(color => post({ kind: "background", color }))
  const receive = createOverlays((id, message) => post({ kind: "overlay", id, message }))
  // Only the main process reaches this world's global scope.
  Object.assign(window, {
    receiveOverlayMessage: (text: string) => receive(JSON.parse(text) as OverlayMessage),
  })
}
