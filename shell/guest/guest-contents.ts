import { EventEmitter } from "node:events"
import { guestUrlToFileUrl, isGuestUrl, toGuestUrl } from "../../common/web-preview.ts"
import type { CDPSession } from "../browser/connect.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import type { Session } from "../session/session.ts"
import type { EventsOf, GuestContents as GuestContentsShape } from "../types.ts"
import type { FrameElement } from "./frame-element.ts"
import { insertSheet } from "./insert-sheet.ts"
import { interruptUntilGone } from "./interrupt-page.ts"
import { loadError } from "./load-error.ts"
import { type FrameRules, SandboxedFrame } from "./sandboxed-frame.ts"

interface Load {
  address: string
  /** "shown" until the page is complete. */
  state: "requested" | "admitted" | "shown"
  done: PromiseWithResolvers<void>
}

/** The page in an element `tessro-guest`, from the element's insertion into the document until its removal. */
export class GuestContents extends EventEmitter<EventsOf<GuestContentsShape>> implements GuestContentsShape {
  readonly session: Session
  #element: Promise<FrameElement>
  #frame: SandboxedFrame | undefined
  #cdpSession: CDPSession | undefined
  #url = "about:blank"
  #load: Load | undefined
  #isDestroyed = false
  #windowOpenHandler: (details: { url: string }) => unknown = () => undefined

  constructor(session: Session, element: Promise<FrameElement>) {
    super()
    this.session = session
    this.#element = element
    this.#element.then(element => element.dispatch("did-attach")).catch(() => {})
  }

  getType = () => "webview" as const
  getURL = () => this.#url
  isDestroyed = () => this.#isDestroyed

  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void {
    this.#windowOpenHandler = handler
  }

  loadURL(url: string): Promise<void> {
    this.#abort()
    const load: Load = { address: toGuestUrl(url), state: "requested", done: Promise.withResolvers() }
    this.#load = load
    this.#dispatch("did-start-loading")
    this.#element
      .then(element => (this.#load === load ? element.navigate(load.address) : undefined))
      .catch(error => this.#fail(error))
    interruptUntilGone(
      () => this.#load === load && load.state === "requested",
      () => this.#frame?.interrupt(),
    )
    return load.done.promise
  }

  stop(): void {
    this.#abort()
    this.#cdpSession?.send("Page.stopLoading").catch(() => {})
  }

  #abort(): void {
    const load = this.#load
    if (!load) return
    this.#load = undefined
    this.#dispatch("did-stop-loading")
    load.done.reject(loadError("ERR_ABORTED", -3, guestUrlToFileUrl(load.address)))
  }

  async insertCSS(css: string): Promise<void> {
    const { frameId } = await this.#element
    if (this.#cdpSession) await insertSheet(this.#cdpSession, frameId, css)
  }

  /** To be called when the element was removed from the document, or the document is gone. */
  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#abort()
    this.emit("destroyed")
  }

  /** Creates the frame once its element is known. */
  createFrame(element: FrameElement): SandboxedFrame {
    const rules: FrameRules = {
      session: this.session,
      isGuest: true,
      mayNavigate: address => this.#mayNavigate(address),
      mayInnerFrameNavigate: address => this.#agreesTo("will-frame-navigate", address),
      onFailure: error => this.#fail(error),
      onOutsideUrl: url => this.#windowOpenHandler({ url }),
      onProcess: session => this.#watch(session, element.frameId),
    }
    this.#frame = new SandboxedFrame(element, rules)
    return this.#frame
  }

  #mayNavigate(address: string): boolean {
    // The same request comes twice if an earlier load of the same URL was interrupted.
    const isLoad = this.#load?.address === address && this.#load.state !== "shown"
    if (!isLoad && !this.#agreesTo("will-navigate", address)) return false
    if (isLoad) this.#load!.state = "admitted"
    this.emit("did-start-navigation", guestUrlToFileUrl(address))
    return true
  }

  #agreesTo(name: "will-navigate" | "will-frame-navigate", address: string): boolean {
    const event = cancellableEvent()
    this.emit(name, event, guestUrlToFileUrl(address))
    return !event.defaultPrevented
  }

  #watch(session: CDPSession, frameId: string): void {
    this.#cdpSession = session
    session.on("Page.frameNavigated", ({ frame }) => {
      // `SandboxedFrame` handles a page that has left its file.
      if (frame.id !== frameId || !isGuestUrl(frame.url)) return
      this.#url = guestUrlToFileUrl(frame.url + (frame.urlFragment ?? ""))
      if (this.#load?.state === "admitted") this.#load.state = "shown"
      this.emit("did-navigate", this.#url)
    })
    session.on("Page.navigatedWithinDocument", event => {
      if (event.frameId !== frameId) return
      this.#url = guestUrlToFileUrl(event.url)
      this.emit("did-navigate-in-page", this.#url)
    })
    // Not the "load" event: a page that stops its own loading, or navigates meanwhile, never reports it.
    session.on("Page.frameStoppedLoading", event => {
      if (event.frameId === frameId) this.#finish()
    })
    session.on("Inspector.targetCrashed", () => {
      this.#cdpSession = undefined
      this.#abort()
      this.#dispatch("process-gone")
    })
    session.send("Inspector.enable").catch(() => {})
  }

  #finish(): void {
    if (this.#load?.state === "shown") {
      const { done } = this.#load
      this.#load = undefined
      this.#dispatch("did-stop-loading")
      done.resolve()
    }
    this.emit("did-finish-load")
  }

  #fail(cause: unknown): void {
    const load = this.#load
    if (!load) return
    this.#load = undefined
    const error = loadError("ERR_FAILED", -2, guestUrlToFileUrl(load.address), cause)
    this.#dispatch("did-stop-loading")
    this.#dispatch("did-fail-load", { errorCode: error.errno, isMainFrame: true })
    load.done.reject(error)
  }

  #dispatch(type: string, detail?: object): void {
    this.#element.then(element => element.dispatch(type, detail)).catch(() => {})
  }
}
