import type { Protocol } from "puppeteer-core"
import { isGuestUrl } from "../../common/web-preview.ts"
import type { BrowserPage } from "../browser/browser.ts"
import type { CDPSession } from "../browser/connect.ts"
import { addressAdvice } from "../browser/start-failure.ts"
import { interruptUntilGone } from "../guest/interrupt-page.ts"
import type { PageGuests } from "../guest/page-guests.ts"
import type { SandboxedFrame } from "../guest/sandboxed-frame.ts"
import type { BridgeMessage, ShellMessage } from "../page/messages.ts"
import type { KeyInput, WebContents } from "../types.ts"
import { FrameContexts } from "./frame-contexts.ts"
import { installFrameScripts, pageBinding, portName, shellBinding, shellWorld } from "./frame-scripts.ts"
import { answerRequest, type PageRequestHandler } from "./page-requests.ts"

interface PageEvents {
  onBridgeMessage(message: BridgeMessage): void
  onShellMessage(message: ShellMessage): void
  /** A key that the page in a frame hasn't handled. */
  onFrameKey(input: KeyInput): void
  /** A new document has replaced the previous one. */
  onDocument(): void
  /** The bridge in the new document is ready. */
  onReady(session: CDPSession, port: string): void
  onOutsideUrl(url: string): void
  onFirstPaint(): void
  onLoad(): void
  /** Returns whether the window may close. */
  onCloseRequest(): boolean
  onCrash(): void
}

export interface PageSource {
  url: string
  handlers: PageRequestHandler[]
  /** For frames on other origins. */
  frameHandlers: PageRequestHandler[]
}

/** A page in its window, from the opening of the window to its end. */
export class OpenPage {
  readonly targetId: string
  readonly session: CDPSession
  /** Pending while the browser closes its dialog that asks whether to leave the page. */
  leaveDialogClosed: Promise<unknown> = Promise.resolve()
  #events: PageEvents
  #contexts: FrameContexts
  #source: PageSource | undefined
  /**
   * Who has started the next navigation: the window or the page itself ("own"), or a frame ("foreign"). Undefined if
   * there is none, so that the browser's dialog is about closing the window.
   */
  #navigationBy: "own" | "foreign" | undefined
  #forgetTimer: NodeJS.Timeout | undefined
  #isLoading = false
  /** The id of the page's document. Empty while there is only the empty page before it. */
  #loader = ""
  #address = ""
  #loaded = () => {}
  #port: Promise<string | undefined> = Promise.resolve(undefined)
  #prepared: Promise<unknown>
  #contents: WebContents
  /** Created for the first untrusted page. */
  #guests: PageGuests | undefined
  #guestsLoading: Promise<PageGuests> | undefined

  constructor({ targetId, session }: BrowserPage, script: string, contents: WebContents, events: PageEvents) {
    this.#contents = contents
    this.targetId = targetId
    this.session = session
    this.#events = events
    this.#contexts = new FrameContexts(session, targetId)
    this.#watchPage()
    this.#prepared = Promise.all([
      this.#watchFrames(session, script),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
    ]).catch(() => {})
    send(session, "Inspector.enable")
  }

  /** Loads the page of the given source. The window never leaves it. */
  async load(source: PageSource): Promise<void> {
    this.#source = source
    const patterns = [
      { urlPattern: `${new URL(source.url).origin}/*` },
      { urlPattern: "*", resourceType: "Document" as const },
    ]
    send(this.session, "Fetch.enable", { patterns })
    const loaded = new Promise<void>(resolve => {
      this.#loaded = resolve
    })
    this.#isLoading = true
    const { errorText } = await this.session.send("Page.navigate", { url: source.url })
    if (errorText)
      throw new Error(`The page ${source.url} could not be loaded: ${errorText}${addressAdvice(errorText)}`)
    await loaded
    await this.#resetHistory().catch(() => {})
  }

  /**
   * Removes the empty page before this one from the history. Then adds an entry: if a page is alone in the history, any
   * frame can close the window.
   */
  async #resetHistory(): Promise<void> {
    await this.session.send("Page.resetNavigationHistory")
    await this.session.send("Runtime.evaluate", { expression: `history.pushState(history.state, "")` })
  }

  /**
   * Loads the start URL again. A page that was loaded from there is only reloaded, and keeps the fragment: that is the
   * user's place in it.
   */
  reload(ignoreCache: boolean): void {
    if (!this.#source) return
    if (this.#address === this.#source.url) send(this.session, "Page.reload", { ignoreCache })
    else this.load(this.#source).catch(error => console.error("The page could not be loaded:", error))
  }

  /** To be called when the browser no longer shows the page. */
  end(): void {
    this.#loader = ""
    this.#guests?.clear()
  }

  sendToShellWorld(message: unknown): void {
    const functionDeclaration = "function (message) { receiveOverlayMessage(message) }"
    this.session
      .send("Page.createIsolatedWorld", { frameId: this.targetId, worldName: shellWorld })
      .then(({ executionContextId }) =>
        this.session.send("Runtime.callFunctionOn", {
          functionDeclaration,
          executionContextId,
          arguments: [{ value: JSON.stringify(message) }],
          silent: true,
        }),
      )
      .catch(() => {})
  }

  #watchPage(): void {
    const { session } = this
    session.on("Page.lifecycleEvent", ({ name, loaderId }) => {
      if (loaderId !== this.#loader) return
      if (name === "firstPaint") this.#events.onFirstPaint()
      if (name !== "load") return
      // The browser asks before it closes a page only if the user has interacted with it, which this simulates.
      send(session, "Runtime.evaluate", { expression: "0", userGesture: true })
      this.#loaded()
      this.#events.onLoad()
    })
    session.on("Page.frameRequestedNavigation", ({ frameId, reason, disposition }) => {
      if (disposition === "currentTab") this.#recordNavigation(frameId, reason)
    })
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (!/sameDocument/i.test(navigationType)) this.#recordNavigation(frameId, navigationType)
    })
    session.on("Page.navigatedWithinDocument", ({ frameId }) => {
      if (frameId === this.targetId) this.#forgetFrameNavigation()
    })
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      // The user answers all other dialogs, in the browser's own form.
      if (type !== "beforeunload") return
      const accept = this.#navigationBy ? this.#navigationBy === "own" : this.#events.onCloseRequest()
      this.#navigationBy = undefined
      this.leaveDialogClosed = session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {})
      const guests = this.#guests
      const loader = this.#loader
      if (accept && guests)
        interruptUntilGone(
          () => this.#loader === loader,
          () => guests.interrupt(),
        )
    })
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId || frame.url.startsWith("data:")) return
      this.#loader = frame.loaderId
      this.#address = frame.url
      this.#navigationBy = undefined
      this.#isLoading = false
      this.#guests?.clear()
      this.#events.onDocument()
    })
    session.on("Inspector.targetCrashed", () => this.#events.onCrash())
    session.on("Fetch.requestPaused", event => {
      this.#answer(event).catch(() => {})
    })
  }

  /** The page's own scripts only reload it. Any other navigation is a frame's, unless the window itself is loading. */
  #recordNavigation(frameId: string, how: string): void {
    if (frameId !== this.targetId) return
    this.#navigationBy = this.#isLoading || how.startsWith("reload") ? "own" : "foreign"
    clearTimeout(this.#forgetTimer)
    this.#forgetTimer = setTimeout(() => this.#forgetFrameNavigation(), 1000).unref()
  }

  /**
   * Forgets a navigation that a frame has started: it may never happen, and the browser's next dialog is then about a
   * click on the close button. The window's own always happens, and its dialog waits until the page has time for it.
   */
  #forgetFrameNavigation(): void {
    if (this.#navigationBy === "foreign") this.#navigationBy = undefined
  }

  async #answer(event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    // The page gets a new process, which takes over only those scripts and settings that the empty page's process has
    // confirmed.
    await this.#prepared
    const { requestId, request, resourceType, frameId } = event
    const { url, handlers, frameHandlers } = this.#source!
    const [wanted, start] = [new URL(request.url), new URL(url)]
    const isOwn = wanted.origin === start.origin
    const isTop = frameId === this.targetId
    if (!isTop && isGuestUrl(request.url)) {
      await (await this.#loadGuests()).answerFirstRequest(event)
      return
    }
    // Only the window itself may show the application's page, and it shows no other.
    const mayBeShown = isTop ? isOwn && wanted.pathname === start.pathname : !isOwn
    if (resourceType === "Document" && !mayBeShown)
      await this.session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
    else if (!(await answerRequest(this.session, event, isOwn ? handlers : frameHandlers, isTop)))
      await this.session.send("Fetch.continueRequest", { requestId })
  }

  #loadGuests(): Promise<PageGuests> {
    this.#guestsLoading ??= import("../guest/page-guests.ts").then(({ PageGuests }) => {
      this.#guests = new PageGuests(this.session, () => this.#port, this.#contents)
      return this.#guests
    })
    return this.#guestsLoading
  }

  /** Also watches the sessions of frames: a foreign page in a frame has a process and a session of its own. */
  #watchFrames(session: CDPSession, script: string, guest?: SandboxedFrame): Promise<unknown> {
    session.on("Runtime.bindingCalled", event => {
      if (guest) guest.receive(event, input => this.#events.onFrameKey(input))
      else this.#receive(session, event)
    })
    releaseConsoleObjects(session)
    const kind = guest ? "guest" : session === this.session ? "window" : "frame"
    const installed = installFrameScripts(session, script, kind)
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, type } }) => {
      const child = session.connection()?.session(sessionId)
      if (!child) return
      const inGuest = guest ?? this.#guests?.findFrame(targetId)
      inGuest?.interceptSession(child, targetId)
      if (type === "iframe") this.#watchFrames(child, script, inGuest).catch(() => {})
      send(child, "Runtime.runIfWaitingForDebugger")
    })
    send(session, "Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      // Workers are paused as well. Without a session that resumes them, they never start.
      filter: [{ type: "iframe" }, { type: "worker" }],
    })
    return installed
  }

  #receive(
    session: CDPSession,
    { name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent,
  ): void {
    const isTop = (world: "page" | "shell") =>
      session === this.session && this.#contexts.isTop(executionContextId, world)
    if (name === shellBinding) this.#receiveFromShell(JSON.parse(payload), isTop("shell"))
    else if (name === pageBinding && isTop("page"))
      this.#receiveFromPage(JSON.parse(payload), executionContextId)
  }

  #receiveFromShell(message: ShellMessage, isTop: boolean): void {
    if (message.kind === "address") this.#events.onOutsideUrl(message.url)
    else if (isTop) this.#events.onShellMessage(message)
    else if (message.kind === "key") this.#events.onFrameKey(message.input)
  }

  #receiveFromPage(message: BridgeMessage, contextId: number): void {
    if (message.kind === "address") this.#events.onOutsideUrl(message.url)
    else if (message.kind === "guest" || message.kind === "guest-gone") {
      const loader = this.#loader
      this.#loadGuests()
        // If the document has gone while the code was loading, nobody would ever remove its guest.
        .then(guests => loader === this.#loader && guests.receive(message))
        .catch(error => console.error("The untrusted page can't be shown:", error))
    } else if (message.kind === "ready") this.#port = this.#fetchPort(contextId).catch(() => undefined)
    // The page's first requests arrive while its port is still being fetched.
    else this.#port.then(() => this.#events.onBridgeMessage(message)).catch(() => {})
  }

  async #fetchPort(contextId: number): Promise<string | undefined> {
    const { result } = await this.session.send("Runtime.evaluate", {
      contextId,
      expression: `window["${portName}"]`,
    })
    if (result.objectId) this.#events.onReady(this.session, result.objectId)
    return result.objectId
  }
}

/** The browser would keep what a page writes to its console for the session, with every object in it. */
function releaseConsoleObjects(session: CDPSession): void {
  let waiting = false
  const forget = () => {
    if (waiting) return
    waiting = true
    setTimeout(() => {
      waiting = false
      send(session, "Runtime.releaseObjectGroup", { objectGroup: "console" })
    }, 1000).unref()
  }
  session.on("Runtime.consoleAPICalled", forget)
  session.on("Runtime.exceptionThrown", forget)
}

/** Sends a command that fails only if the page is gone. */
const send: (session: CDPSession, ...command: Parameters<CDPSession["send"]>) => void = (
  session,
  ...command
) => {
  session.send(...command).catch(() => {})
}
