import type { Page } from "playwright-core"

/** Returns what a copy of the page's selection contains. */
export const copiedText = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const event = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
    return clipboardData.getData("text/plain")
  })
