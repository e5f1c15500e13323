import type { Connection } from "../browser/connect.ts"
import { openExtensionPage } from "./extension-page.ts"

/** Gives a window's page a new window, which comes to the front. The page notices nothing, and the old window goes. */
export async function moveToNewWindow(
  connection: Connection,
  windowId: number,
  size: { width?: number; height?: number },
): Promise<void> {
  const page = await openExtensionPage(connection)
  try {
    await page.run(`chrome.tabs.query({ windowId: ${windowId} }).then(([{ id: tabId }]) =>
      chrome.windows.create({ tabId, type: "popup", ...${JSON.stringify(size)} }))`)
  } finally {
    page.close()
  }
}
