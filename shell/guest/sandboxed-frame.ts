import type { Protocol } from "puppeteer-core"
import { CDPSessionEvent } from "puppeteer-core/internal/api/CDPSession.js"
import { isGuestUrl } from "../../common/web-preview.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { ShellMessage } from "../page/messages.ts"
import type { Session } from "../session/session.ts"
import type { KeyInput } from "../types.ts"
import { shellBinding } from "../window/frame-scripts.ts"
import { createFileResponse, type FileResponse } from "./file-response.ts"
import type { FrameElement } from "./frame-element.ts"
import { Semaphore } from "./semaphore.ts"

/** A limit for memory: a page may request a thousand large files at the same time. */
const maxConcurrentFiles = 2

/** What differs between the two kinds of frames with untrusted pages: those of `tessro-guest`, and plain frames. */
export interface FrameRules {
  session: Session
  isGuest: boolean
  /** Whether the frame may load another document. */
  mayNavigate(address: string): boolean
  /** Whether an inner frame that has already loaded a document may load another. */
  mayInnerFrameNavigate(address: string): boolean
  /** Called if a document could not be loaded although it was admitted. */
  onFailure(error: unknown): void
  /** Called with a URL that would open in a new window. */
  onOutsideUrl(url: string): void
  /** Called when the frame has got a process of its own, with the session for it. */
  onProcess(session: CDPSession): void
}

/** A frame with an untrusted page. It gets files that its session allows, and nothing from the network. */
export class SandboxedFrame {
  readonly element: FrameElement
  readonly id: string
  readonly rules: FrameRules
  /** The ids of inner frames that have already requested a document. */
  #filled = new Set<string>()
  #shownUrl = ""
  /** The path of the file behind `#shownUrl`. */
  #page: string | undefined
  #isRestoring = false
  #fileSlots = new Semaphore(maxConcurrentFiles)
  #sessions = new Set<CDPSession>()

  constructor(element: FrameElement, rules: FrameRules) {
    this.element = element
    this.id = element.frameId
    this.rules = rules
  }

  /** Intercepts a new session of the frame, of an inner one or of a worker, before anything runs there. */
  interceptSession(session: CDPSession, targetId: string): void {
    session.on("Fetch.requestPaused", event => {
      this.answer(session, event).catch(() => {})
    })
    session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }).catch(() => {})
    this.#sessions.add(session)
    session.once(CDPSessionEvent.Disconnected, () => this.#sessions.delete(session))
    if (targetId !== this.id) return
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id === this.id && !isGuestUrl(frame.url)) this.#restore()
    })
    this.rules.onProcess(session)
  }

  /** Terminates the running scripts, also in inner frames and workers. */
  interrupt(): void {
    for (const session of this.#sessions) session.send("Runtime.terminateExecution").catch(() => {})
  }

  /** Undoes that a page has replaced itself by a document of its own making, which no request announces. */
  #restore(): void {
    if (!this.#shownUrl) return
    this.#isRestoring = true
    this.element.navigate(this.#shownUrl).catch(() => {})
  }

  /** Handles a message from the shell's isolated world in this or an inner frame. */
  receive({ name, payload }: Protocol.Runtime.BindingCalledEvent, onKey: (input: KeyInput) => void): void {
    if (name !== shellBinding) return
    const message: ShellMessage = JSON.parse(payload)
    if (message.kind === "address") this.rules.onOutsideUrl(message.url)
    else if (message.kind === "escape") this.element.pressEscape()
    else if (message.kind === "key") onKey(message.input)
  }

  async answer(session: CDPSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    if (event.resourceType === "Document") return this.#answer(session, event)
    const slots = this.#fileSlots
    await slots.run(async () => {
      // Skips files that the previous page has requested.
      if (slots === this.#fileSlots) await this.#answer(session, event)
    })
  }

  async #answer(session: CDPSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, resourceType, frameId } = event
    const isDocument = resourceType === "Document"
    const isMain = isDocument && frameId === this.id
    const { isGuest, session: partition } = this.rules
    const requester = {
      isGuest,
      resourceType: isMain ? "mainFrame" : isDocument ? "subFrame" : "other",
      page: isMain ? undefined : this.#page,
    } as const
    const isRestored = isMain && this.#isRestoring && request.url === this.#shownUrl
    if (isMain) this.#isRestoring = false
    const isAdmitted = !isDocument || isRestored || this.#mayNavigate(request.url, frameId)
    let response: FileResponse
    try {
      if (!isAdmitted || request.method !== "GET" || !isGuestUrl(request.url)) throw new Error("Refused")
      response = await createFileResponse(request, resourceType, requester, partition)
    } catch (error) {
      if (isMain && isAdmitted) this.rules.onFailure(error)
      // Status 204 keeps the previous document. After a failed request, the browser would show its own error page.
      if (isDocument) await session.send("Fetch.fulfillRequest", { requestId, responseCode: 204 })
      else await session.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" })
      return
    }
    const { path, status, headers, body } = response
    if (isMain) {
      this.#shownUrl = request.url
      this.#page = path
      this.#fileSlots = new Semaphore(maxConcurrentFiles)
    }
    // Disables scripts, or the page would leave again.
    if (isRestored) headers["Content-Security-Policy"] += ", sandbox"
    await session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body.toString("base64"),
    })
  }

  #mayNavigate(address: string, frameId: string): boolean {
    if (frameId === this.id) return this.rules.mayNavigate(address)
    const isFirst = !this.#filled.has(frameId)
    this.#filled.add(frameId)
    return isFirst || this.rules.mayInnerFrameNavigate(address)
  }
}
