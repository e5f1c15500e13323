import { applicationWindows } from "./application-windows.ts"
import { BrowserWindow } from "./browser-window.ts"
import type { OpenOverlay, OverlayEvents } from "./overlays.ts"

export interface OverlayRequest {
  /** A key of `drawFunctions` in the page's script. */
  name: string
  content: unknown
  /** For the small window that the overlay gets if there is no page to draw on. */
  window: { title: string; width: number; height: number }
}

/**
 * Draws an overlay above the page that the user sees. If the application's window is hidden or not ready yet, the
 * overlay gets a small window.
 */
export function openOverlay(
  { name, content, window }: OverlayRequest,
  events: OverlayEvents & { onFailure(error: unknown): void },
): OpenOverlay {
  const ofPage = BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows()[0]
  if (ofPage?.isVisible() && ofPage.isReady()) return ofPage.overlays.open(name, content, events)

  const own = new BrowserWindow(window)
  // This window is the shell's own, and the application must not find it.
  applicationWindows.delete(own)
  // The window reports its end, since it has no overlay yet while it loads.
  own.once("closed", () => events.onGone())
  const onGone = () => own.close()
  const overlay = own
    .loadBlank(window.title)
    .then(() => own.overlays.open(name, content, { onMessage: message => events.onMessage(message), onGone }))
  overlay.catch(error => {
    events.onFailure(error)
    own.close()
  })
  return {
    send: message => void overlay.then(overlay => overlay.send(message)).catch(() => {}),
    close() {
      overlay.then(overlay => overlay.close()).catch(() => {})
      own.close()
    },
  }
}
