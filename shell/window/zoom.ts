import type { CDPSession, Connection } from "../browser/connect.ts"
import { openExtensionPage } from "./extension-page.ts"
import { remember, remembered } from "./persisted-state.ts"

const factorOfLevel = 1.2
/** Beyond these the browser zooms no further, and the keys would seem dead on the way back. */
const lowest = -7
const highest = 8

/**
 * Real page zoom is a matter of the browser's, which only an extension may set. The browser keeps the factor for the
 * page's origin, so it holds from the next start on.
 */
export class Zoom {
  #level: number | undefined
  #isSetting = false

  get level(): number {
    this.#level ??= clamp(remembered().zoomLevel)
    return this.#level
  }

  set(wanted: number, connection: Connection): void {
    this.#level = clamp(wanted)
    if (!this.#isSetting) this.#apply(connection)
  }

  /** The wheel and the browser's own buttons zoom as well: the next key goes on from there. */
  async follow(page: CDPSession): Promise<void> {
    const { cssVisualViewport } = await page.send("Page.getLayoutMetrics")
    const level = Math.log(cssVisualViewport.zoom ?? 1) / Math.log(factorOfLevel)
    // The browser's factor is a rounded one.
    if (this.#isSetting || Math.abs(level - this.level) < 0.01) return
    this.#level = level
    remember({ zoomLevel: level })
  }

  /** Takes a moment each time: what was wanted meanwhile counts only if nothing newer is. */
  async #apply(connection: Connection): Promise<void> {
    this.#isSetting = true
    try {
      for (let set: number | undefined; set !== this.level; ) {
        set = this.level
        await setZoom(connection, factorOfLevel ** set)
      }
      remember({ zoomLevel: this.level })
    } catch (error) {
      console.warn("The page could not be zoomed:", error)
    }
    this.#isSetting = false
  }
}

const clamp = (level: number) => Math.min(highest, Math.max(lowest, level))

async function setZoom(connection: Connection, factor: number): Promise<void> {
  const page = await openExtensionPage(connection)
  try {
    await page.run(`chrome.tabs.query({})
      .then(tabs => Promise.all(tabs.map(tab => chrome.tabs.setZoom(tab.id, ${factor}))))`)
  } finally {
    page.close()
  }
}
