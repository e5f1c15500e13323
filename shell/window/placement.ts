import type { Protocol } from "devtools-protocol"
import type { Connection } from "../browser/connect.ts"

type Bounds = Protocol.Browser.Bounds

/** Size and state of a window on the screen. The browser tells nothing by itself, it has to be asked. */
export class Placement {
  state: Bounds["windowState"] = "normal"
  #connection: Connection
  #targetId: string
  #windowId: number | undefined
  #beforeMinimizing: Bounds["windowState"] = "normal"

  constructor(connection: Connection, targetId: string) {
    this.#connection = connection
    this.#targetId = targetId
  }

  async #read(): Promise<Bounds> {
    const { windowId, bounds } = await this.#connection.send("Browser.getWindowForTarget", {
      targetId: this.#targetId,
    })
    this.#windowId = windowId
    this.#note(bounds.windowState)
    return bounds
  }

  /** Reads the state anew, and sets a window back that the user has made too small. */
  async keepMinimum({
    minWidth = 0,
    minHeight = 0,
  }: {
    minWidth?: number
    minHeight?: number
  }): Promise<void> {
    const { width = 0, height = 0, windowState } = await this.#read()
    if (windowState !== "normal" || (width >= minWidth && height >= minHeight)) return
    await this.setSize(Math.max(width, minWidth), Math.max(height, minHeight))
  }

  async setState(windowState: Bounds["windowState"]): Promise<void> {
    if (this.#windowId === undefined) await this.#read()
    this.#note(windowState)
    await this.#set({ windowState })
  }

  /** Back to what it was before it was minimised. */
  async restore(): Promise<void> {
    if (this.state !== "minimized") return
    const before = this.#beforeMinimizing
    await this.setState("normal")
    if (before !== "normal") await this.setState(before)
  }

  async setSize(width: number, height: number): Promise<void> {
    if (this.#windowId === undefined) await this.#read()
    await this.#set({ width, height })
  }

  #set = (bounds: Bounds) =>
    this.#connection.send("Browser.setWindowBounds", { windowId: this.#windowId!, bounds })

  #note(state: Bounds["windowState"]): void {
    if (state !== "minimized") this.#beforeMinimizing = state
    this.state = state
  }
}
