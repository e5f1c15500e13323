import { setTimeout as wait } from "node:timers/promises"
import type { MessageBus } from "@jellybrick/dbus-next"
import { hasDisplay } from "../browser/display.ts"
import { connectSessionBus } from "../desktop/session-bus.ts"
import { BrowserWindow } from "../window/browser-window.ts"
import type { FileDialogOptions } from "./file-dialog.ts"
import { localPath } from "./local-path.ts"
import { kindOf, withExtension } from "./paths.ts"
import { openPortalDialog, type PortalAnswer } from "./portal-dialog.ts"

/**
 * Milliseconds. The desktop may have to start its dialog first. If the desktop itself has no display, the dialog never
 * appears.
 */
const startTimeoutMs = 4000

let isUsable = true
let closeOpenDialog = () => {}

/**
 * Shows the desktop's own file dialog. Returns the chosen paths, or an empty list if the user cancels. Returns
 * undefined if there is no such dialog, or if it doesn't appear in front of Tessro's window.
 */
export async function showDesktopDialog(options: FileDialogOptions): Promise<string[] | undefined> {
  // A browser without a display, as in tests, has no user who would see the desktop's dialog.
  if (!isUsable || !hasDisplay(process.env)) return undefined
  // The page isn't blocked meanwhile. So a dialog that got lost behind other windows is replaced by the next one.
  closeOpenDialog()
  const { promise: replaced, resolve: replace } = Promise.withResolvers<PortalAnswer>()
  closeOpenDialog = () => replace({ status: 1, uris: [] })
  const connecting = connectSessionBus()
  try {
    const response = await Promise.race([replaced, openAndWait(connecting, options)])
    if (!response) return undefined
    const paths = await Promise.all(response.uris.map(localPath))
    return options.mode === "save" ? paths.map(path => addExtension(path, options, response.filter)) : paths
  } catch (error) {
    console.warn("The desktop's file dialog can't be used:", error)
    return undefined
  } finally {
    // Disconnecting closes a dialog that is still open.
    connecting.then(bus => bus.disconnect()).catch(() => {})
  }
}

/**
 * Opens the dialog, and returns its result. Returns undefined if the dialog ended with an error before it was visible.
 * Throws if it isn't visible in time.
 */
async function openAndWait(
  connecting: Promise<MessageBus>,
  options: FileDialogOptions,
): Promise<PortalAnswer | undefined> {
  // The dialog is visible when it has taken the focus from Tessro's window.
  const window = BrowserWindow.getFocusedWindow()
  const visible = new Promise<"visible">(resolve => {
    if (window) window.once("blur", () => resolve("visible"))
    else resolve("visible")
  })
  const opening = connecting.then(bus => openPortalDialog(bus, options))
  const first = await Promise.race([
    opening.then(({ answer }) => Promise.race([answer, visible])),
    wait(startTimeoutMs, "late" as const, { ref: false }),
  ])
  if (first === "late") {
    isUsable = false
    throw new Error("It doesn't appear. From now on Tessro shows its own.")
  }
  const response = await (await opening).answer
  return first !== "visible" && response.status === 2 ? undefined : response
}

/**
 * Adds the selected filter's extension if the path has none, unless such a file exists: nobody was asked whether to
 * replace it.
 */
function addExtension(path: string, { filters }: FileDialogOptions, name?: string): string {
  const { extensions } = filters.find(filter => filter.name === name) ?? filters[0]!
  const completed = withExtension(path, extensions)
  return kindOf(completed) ? path : completed
}
