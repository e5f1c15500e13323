import type { Protocol } from "puppeteer-core"
import type { CDPSession, Connection } from "../browser/connect.ts"
import { moveToNewWindow } from "./move-to-new-window.ts"

type Bounds = Protocol.Browser.Bounds

/** Size and state of a window on the screen. The browser doesn't report changes, so they have to be read. */
export class Placement {
  state: Bounds["windowState"] = "normal"
  #connection: Connection
  #targetId: string
  #windowId: number | undefined
  #beforeMinimizing: Bounds["windowState"] = "normal"
  #replacing: Promise<void> | undefined
  /** Set while the window fills a screen that is too small for its first size: the size that it gets afterwards. */
  #sizeAfterMaximized: { width: number; height: number } | undefined
  /** The size that was too small when the window was last enlarged. Empty once the window is large enough. */
  #tooSmall = ""

  constructor(connection: Connection, targetId: string) {
    this.#connection = connection
    this.#targetId = targetId
  }

  async #read(): Promise<Bounds> {
    const { windowId, bounds } = await this.#connection.send("Browser.getWindowForTarget", {
      targetId: this.#targetId,
    })
    this.#windowId = windowId
    this.#recordState(bounds.windowState)
    return bounds
  }

  /** Sets the window's first size, or maximises the window if the screen is too small for that. */
  async setFirstSize({ width, height }: { width: number; height: number }, page: CDPSession): Promise<void> {
    // On a busy machine, the first request can be lost when the window's own page replaces the empty one.
    const available = await readScreen(page).catch(() => readScreen(page))
    if (width <= available.width && height < available.height) return this.#setSize(width, height)
    await this.setState("maximized")
    this.#sizeAfterMaximized = {
      width: Math.min(width, maxWindowSize(available.width)),
      height: Math.min(height, maxWindowSize(available.height)),
    }
  }

  /** Reads the window's state, and enlarges a window that the user has made too small. */
  async keepMinimum(least: { minWidth?: number; minHeight?: number }, page: CDPSession): Promise<void> {
    const { width = 0, height = 0, windowState } = await this.#read()
    if (windowState !== "normal") return
    if (this.#sizeAfterMaximized) {
      await this.#setSize(this.#sizeAfterMaximized.width, this.#sizeAfterMaximized.height)
      this.#sizeAfterMaximized = undefined
      return
    }
    // Large fonts make a screen small. With the usual minimum, the message field would be below its edge.
    const available = await readScreen(page)
    const minWidth = Math.min(least.minWidth ?? 0, maxWindowSize(available.width))
    const minHeight = Math.min(least.minHeight ?? 0, maxWindowSize(available.height))
    const tooSmall = width < minWidth || height < minHeight ? `${width} × ${height}` : ""
    // A tiling window manager sets the size itself, and would set the same one again and again.
    if (tooSmall === this.#tooSmall) return
    this.#tooSmall = tooSmall
    if (tooSmall) await this.#setSize(Math.max(width, minWidth), Math.max(height, minHeight))
  }

  async setState(windowState: Bounds["windowState"]): Promise<void> {
    if (this.#windowId === undefined) await this.#read()
    this.#recordState(windowState)
    await this.#set({ windowState })
  }

  /** Restores a minimised window to its previous state. */
  async restore(): Promise<void> {
    if (this.state !== "minimized") return
    if (process.env.WAYLAND_DISPLAY) return this.replaceWindow()
    const before = this.#beforeMinimizing
    await this.setState("normal")
    if (before !== "normal") await this.setState(before)
  }

  /**
   * Replaces the window by a new one, which comes to the front. On Wayland, only the user can restore a minimised
   * window.
   */
  replaceWindow(): Promise<void> {
    this.#replacing ??= this.#replace().finally(() => {
      this.#replacing = undefined
    })
    return this.#replacing
  }

  async #replace(): Promise<void> {
    const { width, height } = await this.#read()
    const before = this.#beforeMinimizing
    await moveToNewWindow(this.#connection, this.#windowId!, { width, height }).catch(error =>
      console.warn("The window can't be replaced. The desktop may leave it minimised:", error),
    )
    await this.#read()
    if (this.state !== before) await this.setState(before)
  }

  async #setSize(width: number, height: number): Promise<void> {
    if (this.#windowId === undefined) await this.#read()
    await this.#set({ width, height })
  }

  #set = (bounds: Bounds) =>
    this.#connection.send("Browser.setWindowBounds", { windowId: this.#windowId!, bounds })

  #recordState(state: Bounds["windowState"]): void {
    if (state !== "minimized") this.#beforeMinimizing = state
    this.state = state
  }
}

/** Leaves space for the window's frame. */
const maxWindowSize = (screen: number) => Math.floor(screen * 0.9)

/** Returns the space that the desktop leaves for windows. */
async function readScreen(page: CDPSession): Promise<{ width: number; height: number }> {
  const { result } = await page.send("Runtime.evaluate", {
    expression: "({ width: screen.availWidth, height: screen.availHeight })",
    returnByValue: true,
  })
  return result.value
}
