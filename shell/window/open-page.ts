import type { Protocol } from "puppeteer-core"
import type { BrowserPage } from "../browser/browser.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { BridgeMessage, ShellMessage } from "../page/messages.ts"
import { FrameContexts } from "./frame-contexts.ts"
import { installFrameScripts, pageBinding, portName, shellBinding, shellWorld } from "./frame-scripts.ts"
import { answerRequest, type PageRequestHandler } from "./page-requests.ts"

interface PageEvents {
  onBridgeMessage(message: BridgeMessage): void
  onShellMessage(message: ShellMessage): void
  /** A new document has taken the place of the one before. */
  onDocument(): void
  /** The bridge in the new document is there. */
  onReady(session: CDPSession, port: string): void
  onAddress(url: string): void
  onFirstPaint(): void
  onLoad(): void
  /** Answers whether the window may close. */
  onCloseRequest(): boolean
  onCrash(): void
}

export interface PageSource {
  url: string
  handlers: PageRequestHandler[]
}

/** A page in its window, from the window's opening to its end. */
export class OpenPage {
  readonly targetId: string
  readonly session: CDPSession
  #events: PageEvents
  #contexts: FrameContexts
  #source: PageSource | undefined
  #reloading = false
  /** Which document is the page's, not the empty one before it. */
  #loader = ""
  #loaded = () => {}
  #port: Promise<void> = Promise.resolve()
  #prepared: Promise<unknown>

  constructor({ targetId, session }: BrowserPage, script: string, events: PageEvents) {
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

  /** Shows a page of the given source, which the window never leaves. */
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
    const { errorText } = await this.session.send("Page.navigate", { url: source.url })
    if (errorText) throw new Error(`The page ${source.url} could not be loaded: ${errorText}`)
    await loaded
    // There is no way back to the empty page before it.
    send(this.session, "Page.resetNavigationHistory")
  }

  reload(ignoreCache: boolean): void {
    send(this.session, "Page.reload", { ignoreCache })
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
      // The browser asks before it closes a page only when the user has touched it.
      send(session, "Runtime.evaluate", { expression: "0", userGesture: true })
      this.#loaded()
      this.#events.onLoad()
    })
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId === this.targetId) this.#reloading = navigationType.startsWith("reload")
    })
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      // Any other question is the user's to answer, in the browser's own dialog.
      if (type !== "beforeunload") return
      const accept = this.#reloading || this.#events.onCloseRequest()
      send(session, "Page.handleJavaScriptDialog", { accept })
    })
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId || frame.url.startsWith("data:")) return
      this.#loader = frame.loaderId
      this.#reloading = false
      this.#events.onDocument()
    })
    session.on("Inspector.targetCrashed", () => this.#events.onCrash())
    session.on("Fetch.requestPaused", event => {
      this.#answer(event).catch(() => {})
    })
  }

  async #answer(event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    // The page gets a process of its own, which only hears of what the empty page's process has confirmed.
    await this.#prepared
    const { requestId, request, resourceType, frameId } = event
    const source = this.#source!
    const isOwn = URL.parse(request.url)?.origin === new URL(source.url).origin
    if (isOwn && (await answerRequest(this.session, event, source.handlers))) return
    if (isOwn || resourceType !== "Document" || frameId !== this.targetId) {
      await this.session.send("Fetch.continueRequest", { requestId })
      return
    }
    await this.session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
    this.#events.onAddress(request.url)
  }

  /** A foreign page in a frame has a process and a session of its own. */
  #watchFrames(session: CDPSession, script: string): Promise<unknown> {
    session.on("Runtime.bindingCalled", event => this.#receive(session, event))
    forgetConsole(session)
    const installed = installFrameScripts(session, script, session === this.session)
    session.on("sessionattached", frame => {
      this.#watchFrames(frame, script).catch(() => {})
      send(frame, "Runtime.runIfWaitingForDebugger")
    })
    send(session, "Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "iframe" }],
    })
    return installed
  }

  #receive(
    session: CDPSession,
    { name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent,
  ): void {
    const isTop = (world: "page" | "shell") =>
      session === this.session && this.#contexts.isTop(executionContextId, world)
    const message = parseMessage(payload)
    if (message?.kind === "address") this.#events.onAddress(message.url)
    else if (name === shellBinding && (message?.kind === "key" || isTop("shell")))
      this.#events.onShellMessage(message as ShellMessage)
    else if (name === pageBinding && isTop("page")) {
      if (message?.kind === "ready") this.#port = this.#fetchPort(executionContextId).catch(() => {})
      // The page's first requests come while its port is still on the way.
      else this.#port.then(() => this.#events.onBridgeMessage(message as BridgeMessage)).catch(() => {})
    }
  }

  async #fetchPort(contextId: number): Promise<void> {
    const { result } = await this.session.send("Runtime.evaluate", {
      contextId,
      expression: `window["${portName}"]`,
    })
    if (result.objectId) this.#events.onReady(this.session, result.objectId)
  }
}

/** The scripts of a framed page share a world with ours and can make it say anything. */
function parseMessage(payload: string): BridgeMessage | ShellMessage | null {
  try {
    return JSON.parse(payload)
  } catch {
    return null
  }
}

/** What a page writes to its console would be kept for the session, with every object in it. */
function forgetConsole(session: CDPSession): void {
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

/** For commands that only fail when the page has gone. */
const send: (session: CDPSession, ...command: Parameters<CDPSession["send"]>) => void = (
  session,
  ...command
) => {
  session.send(...command).catch(() => {})
}
