import { EventEmitter } from "node:events"
import { MainBridge } from "../bridge/main-bridge.ts"
import type { Connection } from "../browser/connect.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import { keyPath } from "../page/messages.ts"
import type { EventsOf, KeyInput, WebContents as WebContentsShape } from "../types.ts"
import type { OpenPage } from "./open-page.ts"
import type { PageRequestHandler } from "./page-requests.ts"
import { Zoom } from "./zoom.ts"

/** A window's page. It outlives the browser's own, which is created again after the browser has ended. */
export class WebContents extends EventEmitter<EventsOf<WebContentsShape>> implements WebContentsShape {
  readonly bridge = new MainBridge(this)
  #page: { connection: Connection; page: OpenPage } | undefined
  #zoom = new Zoom()
  #devTools: string | undefined
  #windowOpenHandler: (details: { url: string }) => unknown = () => undefined

  /** These handlers get the page's requests before the one for the page's own files. */
  readonly requestHandlers: PageRequestHandler[] = [
    ({ url, isTop }) => (isTop && url.pathname === keyPath ? this.#answerKey(url) : undefined),
    request => (request.isTop ? this.bridge.serveLargeValues(request) : undefined),
  ]

  attach(connection: Connection, page: OpenPage): void {
    this.#page = { connection, page }
  }

  detach(): void {
    this.#page = undefined
    this.bridge.close()
  }

  send(channel: string, ...args: unknown[]): void {
    this.bridge.send(channel, args)
  }

  sendWhenHeard(channel: string, ...args: unknown[]): void {
    this.bridge.send(channel, args, true)
  }

  openDevTools(): void {
    this.#openDevTools().catch(() => {})
  }

  async #openDevTools(): Promise<void> {
    if (!this.#page) return
    const { connection, page } = this.#page
    const { targetId } = await connection.send("Target.openDevTools", { targetId: page.targetId })
    this.#devTools = targetId
  }

  toggleDevTools(): void {
    const targetId = this.#devTools
    this.#devTools = undefined
    if (!targetId) this.openDevTools()
    // The user may have closed the developer tools.
    else this.#page?.connection.send("Target.closeTarget", { targetId }).catch(() => this.openDevTools())
  }

  reload(options: { ignoreCache: boolean }): void {
    this.#page?.page.reload(options.ignoreCache)
  }

  /** Runs one of the browser's editing commands, such as "copy", where the focus is. */
  edit(command: string): void {
    this.#page?.page.session
      .send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] })
      .catch(() => {})
  }

  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void {
    this.#windowOpenHandler = handler
  }

  /** Passes a URL that the page must not load to the handler that the application has set. */
  offerOutsideUrl(url: string): void {
    if (url !== "about:blank") this.#windowOpenHandler({ url })
  }

  getZoomLevel(): number {
    return this.#zoom.level
  }

  setZoomLevel(level: number): void {
    if (this.#page) this.#zoom.set(level, this.#page.connection)
  }

  /** Reads the page's zoom level, which the user may have changed in the browser. */
  async followZoom(): Promise<void> {
    if (this.#page) await this.#zoom.follow(this.#page.page.session)
  }

  #answerKey(url: URL) {
    return { body: this.offerKey(JSON.parse(decodeURIComponent(url.search.slice(1)))) ? "consumed" : "" }
  }

  /** Emits `before-input-event`. Returns whether a listener has handled the key. */
  offerKey(input: KeyInput): boolean {
    const event = cancellableEvent()
    this.emit("before-input-event", event, input)
    return event.defaultPrevented
  }
}
