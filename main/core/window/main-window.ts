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

/** What the user doesn't wait for waits for this. */
export const firstPaint: Promise<void> = painted.promise

/** The window that is open now. Ask each time: it may be another one later. */
export function getMainWindow(): Window | undefined {
  return mainWindow?.isDestroyed() ? undefined : mainWindow
}

/** Tells of the window that is open, and of each later one. */
export function onMainWindow(listener: (window: Window) => void): void {
  windowListeners.push(listener)
  const window = getMainWindow()
  if (window) listener(window)
}

/** Answers as soon as the window exists; it shows itself at the page's first paint, or `onFailure` is told. */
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
      logger.warn("The page could not be loaded. Trying once more:", error)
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
    if (takeDeferredFocus(focusState) === "focus") reveal(window)
    else window.show()
  })
  // Drafts, queued prompts and running sign-ins live in the page: closing must not end it.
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

function reveal(window: Window): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/** Brings the window forward, or sees to it that it comes forward once it is there. */
export function focusMainWindow(): void {
  const window = getMainWindow()
  if (decideSecondInstanceFocus(focusState, window !== undefined) === "focus-now") reveal(window!)
  else logger.debug("Main window is not ready yet; deferring second-instance focus until ready-to-show")
}
