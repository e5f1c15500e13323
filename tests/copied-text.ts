import type { Page } from "playwright-core"

/** Copies what is selected in the page. */
export const copiedText = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const event = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
    return clipboardData.getData("text/plain")
  })
