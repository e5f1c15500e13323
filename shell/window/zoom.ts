import type { CDPSession, Connection } from "../browser/connect.ts"
import { openBrowserExtensionPage } from "./browser-extension.ts"
import { readPersistedState, updatePersistedState } from "./persisted-state.ts"

const factorOfLevel = 1.2
/** The browser's own limits. Levels beyond them have no effect, so the keys would seem dead on the way back. */
const minLevel = -7
const maxLevel = 8

/**
 * The zoom level of the page. Only an extension can set the browser's page zoom. The browser stores it for the page's
 * origin, so it still applies at the next start.
 */
export class Zoom {
  #level: number | undefined
  #isSetting = false

  get level(): number {
    this.#level ??= clamp(readPersistedState().zoomLevel)
    return this.#level
  }

  set(wanted: number, connection: Connection): void {
    this.#level = clamp(wanted)
    if (!this.#isSetting) this.#apply(connection)
  }

  /**
   * Takes over the page's zoom level, which the mouse wheel and the browser's own buttons change as well. The next key
   * continues from there.
   */
  async follow(page: CDPSession): Promise<void> {
    const { cssVisualViewport } = await page.send("Page.getLayoutMetrics")
    const level = Math.log(cssVisualViewport.zoom ?? 1) / Math.log(factorOfLevel)
    // The browser rounds its factor.
    if (this.#isSetting || Math.abs(level - this.level) < 0.01) return
    this.#level = level
    updatePersistedState({ zoomLevel: level })
  }

  /** Sets the browser's zoom, which takes a moment. If the level changes meanwhile, only the last change counts. */
  async #apply(connection: Connection): Promise<void> {
    this.#isSetting = true
    try {
      let applied: number
      do {
        applied = this.level
        await setZoom(connection, factorOfLevel ** applied)
      } while (applied !== this.level)
      updatePersistedState({ zoomLevel: this.level })
    } catch (error) {
      console.warn("The page could not be zoomed:", error)
    }
    this.#isSetting = false
  }
}

const clamp = (level: number) => Math.min(maxLevel, Math.max(minLevel, level))

async function setZoom(connection: Connection, factor: number): Promise<void> {
  const page = await openBrowserExtensionPage(connection)
  try {
    await page.run(`chrome.tabs.query({})
      .then(tabs => Promise.all(tabs.map(tab => chrome.tabs.setZoom(tab.id, ${factor}))))`)
  } finally {
    page.close()
  }
}
