import type { Connection } from "../browser/connect.ts"
import { openBrowserExtensionPage } from "./browser-extension.ts"

/**
 * Moves the page of a window into a new one, which comes to the front. The page doesn't notice, and the old window
 * closes. If the old window has the focus, it stays.
 */
export async function moveToNewWindow(
  connection: Connection,
  windowId: number,
  size: { width?: number; height?: number },
): Promise<void> {
  const page = await openBrowserExtensionPage(connection)
  try {
    await page.run(`chrome.windows.get(${windowId}, { populate: true }).then(({ focused, tabs: [{ id: tabId }] }) =>
      focused || chrome.windows.create({ tabId, type: "popup", ...${JSON.stringify(size)} }))`)
  } finally {
    page.close()
  }
}
