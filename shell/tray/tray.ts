import { EventEmitter } from "node:events"
import type { EventsOf, Menu, NativeImage, Tray as TrayShape } from "../types.ts"
import type { PublishedTray } from "./publish.ts"
import type { TrayIcon } from "./tray-icon.ts"

const doubleClickTime = 400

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
    this.#tell(tray => tray.toolTipChanged())
  }

  setContextMenu(menu: Menu): void {
    this.menu = menu
    this.#tell(tray => tray.menuChanged())
  }

  destroy(): void {
    this.#tell(tray => tray.end())
  }

  /** Detects double clicks, since the desktop reports only single ones. */
  activate(now = performance.now()): void {
    const isSecond = now - this.#lastClick < doubleClickTime
    this.#lastClick = isSecond ? Number.NEGATIVE_INFINITY : now
    this.emit(isSecond ? "double-click" : "click")
  }

  #tell(change: (tray: PublishedTray) => void): void {
    this.#published.then(tray => tray && change(tray)).catch(() => {})
  }
}
