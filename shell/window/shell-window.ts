import { BrowserWindow } from "./browser-window.ts"
import { openWindows } from "./open-windows.ts"
import type { OpenOverlay, OverlayEvents } from "./overlays.ts"

export interface OverlayRequest {
  /** What `shell/page/overlays.ts` has under this name. */
  name: string
  content: unknown
  /** For the small window that it gets when there is no page to draw on. */
  window: { title: string; width: number; height: number }
}

/**
 * Draws above the page that the user has before him, or in a small window when the application's own is hidden
 * or not there yet.
 */
export function openOverlay(
  { name, content, window }: OverlayRequest,
  events: OverlayEvents & { onFailure(error: unknown): void },
): OpenOverlay {
  const ofPage = BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows()[0]
  if (ofPage?.isVisible() && ofPage.isReady()) return ofPage.overlays.open(name, content, events)

  const own = new BrowserWindow(window)
  // It is the shell's, the application doesn't know of it.
  openWindows.delete(own)
  const onGone = () => {
    own.close()
    events.onGone()
  }
  const overlay = own
    .loadBlank(window.title)
    .then(() => own.overlays.open(name, content, { onMessage: message => events.onMessage(message), onGone }))
  overlay.catch(error => {
    own.close()
    events.onFailure(error)
  })
  return {
    send: message => void overlay.then(overlay => overlay.send(message)).catch(() => {}),
    close() {
      overlay.then(overlay => overlay.close()).catch(() => {})
      own.close()
    },
  }
}
