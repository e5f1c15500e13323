import { EventEmitter } from "node:events"
import type { EventsOf, Menu, NativeImage, Tray as TrayShape } from "../types.ts"
import type { PublishedTray } from "./publish.ts"
import type { TrayIcon } from "./tray-icon.ts"

const doubleClickMs = 400

/** An icon in the desktop's tray. Has no effect on a desktop without a tray. */
export class Tray extends EventEmitter<EventsOf<TrayShape>> implements TrayShape, TrayIcon {
  readonly image: NativeImage
  toolTip = ""
  menu: Menu = { items: [] }
  #published: Promise<PublishedTray | undefined>
  #lastClick = Number.NEGATIVE_INFINITY

  constructor(image: NativeImage) {
    super()
    this.image = image
    this.#published = import("./publish.ts")
      .then(({ publish }) => publish(this))
      // There is no session bus.
      .catch(() => undefined)
  }

  setToolTip(text: string): void {
    this.toolTip = text
    this.#update(tray => tray.toolTipChanged())
  }

  setContextMenu(menu: Menu): void {
    this.menu = menu
    this.#update(tray => tray.menuChanged())
  }

  destroy(): void {
    this.#update(tray => tray.end())
  }

  /** Detects double clicks, since the desktop reports only single ones. */
  activate(): void {
    const now = performance.now()
    const isSecond = now - this.#lastClick < doubleClickMs
    this.#lastClick = isSecond ? Number.NEGATIVE_INFINITY : now
    this.emit(isSecond ? "double-click" : "click")
  }

  #update(change: (tray: PublishedTray) => void): void {
    this.#published.then(tray => tray && change(tray)).catch(() => {})
  }
}
