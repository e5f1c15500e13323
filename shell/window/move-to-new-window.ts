import type { Connection } from "../browser/connect.ts"
import { openExtensionPage } from "./extension-page.ts"

/**
 * Gives the page of a window that hasn't the keyboard a new one, which comes to the front. The page notices nothing,
 * and the old window goes.
 */
export async function moveToNewWindow(
  connection: Connection,
  windowId: number,
  size: { width?: number; height?: number },
): Promise<void> {
  const page = await openExtensionPage(connection)
  try {
    await page.run(`chrome.windows.get(${windowId}, { populate: true }).then(({ focused, tabs: [{ id: tabId }] }) =>
      focused || chrome.windows.create({ tabId, type: "popup", ...${JSON.stringify(size)} }))`)
  } finally {
    page.close()
  }
}
