import { BrowserWindow } from "#shell"
import type { BrowserWindow as Window } from "../../../shell/types.ts"
import { openExternalLink } from "../external-links.ts"
import { logger } from "../logger.ts"
import { getSetting } from "../settings/settings-store.ts"
import { isAppQuitting } from "../shutdown/quitting.ts"
import type { LaunchSwitches } from "../startup/launch-switches.ts"
import { mainWindowOptions } from "./main-window-options.ts"
import { loadPage } from "./page-source.ts"
import { decideSecondInstanceFocus, takeDeferredFocus } from "./second-instance.ts"
import { placeWindowButtons } from "./traffic-light.ts"
import { installZoomShortcuts } from "./zoom-keys.ts"

let mainWindow: Window | undefined
const focusState = { pendingSecondInstanceFocus: false }
const windowListeners: ((window: Window) => void)[] = []
const painted = Promise.withResolvers<void>()

/** Resolves at the page's first paint. Work that the user doesn't wait for starts after it. */
export const firstPaint: Promise<void> = painted.promise

/** Returns the open window. Don't store it, since another one can replace it later. */
export function getMainWindow(): Window | undefined {
  return mainWindow?.isDestroyed() ? undefined : mainWindow
}

/** Calls the listener with the open window, if there is one, and with each later one. */
export function onMainWindow(listener: (window: Window) => void): void {
  windowListeners.push(listener)
  const window = getMainWindow()
  if (window) listener(window)
}

/**
 * Opens the main window. Resolves as soon as the window exists. It becomes visible at the page's first paint. If the
 * page can't be loaded, not even at the second try, `onFailure` is called.
 */
export async function showMainWindow(
  switches: LaunchSwitches,
  onFailure: (error: unknown) => void = () => {},
): Promise<void> {
  const window = await createMainWindow()
  for (const listener of windowListeners) listener(window)
  const load = () => loadPage(window, switches)
  load()
    .catch(error => {
      if (isAppQuitting()) return
      logger.warn("The page could not be loaded. Retrying:", error)
      return load()
    })
    .catch(error => {
      if (isAppQuitting()) return
      logger.error("The page could not be loaded:", error)
      onFailure(error)
    })
  mainWindow = window
  window.once("ready-to-show", () => {
    painted.resolve()
    if (mainWindow !== window) return
    logger.debug(`First paint ${Math.round(performance.now())} ms after the start of the process`)
    getSetting("sidebarCollapsed")
      .then(collapsed => placeWindowButtons(window, collapsed))
      .catch(error => logger.warn("Failed to place the window buttons:", error))
    if (takeDeferredFocus(focusState) === "focus") bringToFront(window)
    else window.show()
  })
  // Closing only hides the window, since drafts, queued prompts and running sign-ins live in its page.
  window.on("close", event => {
    if (isAppQuitting() || switches.testMode) return
    event.preventDefault()
    window.hide()
  })
  window.once("closed", () => {
    if (mainWindow === window) mainWindow = undefined
  })
}

async function createMainWindow(): Promise<Window> {
  const window = new BrowserWindow(await mainWindowOptions())
  installZoomShortcuts(window.webContents)
  window.webContents.setWindowOpenHandler(({ url }) => {
    void openExternalLink(url)
    return { action: "deny" }
  })
  return window
}

function bringToFront(window: Window): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/** Brings the window to the front, or makes it appear there if it can't be shown yet. */
export function focusMainWindow(): void {
  const window = getMainWindow()
  if (decideSecondInstanceFocus(focusState, window !== undefined) === "focus-now") bringToFront(window!)
  else logger.debug("Main window is not ready yet; deferring second-instance focus until ready-to-show")
}
