import type { Protocol } from "puppeteer-core"
import { CDPSessionEvent } from "puppeteer-core/internal/api/CDPSession.js"
import { isGuestAddress } from "../../common/web-preview.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { ShellMessage } from "../page/messages.ts"
import type { Session } from "../session/session.ts"
import type { InputEvent } from "../types.ts"
import { shellBinding } from "../window/frame-scripts.ts"
import { answerFile, type FileAnswer } from "./answer-file.ts"
import type { FrameElement } from "./frame-element.ts"
import { Semaphore } from "./semaphore.ts"

/** A page may ask for a thousand large files at once, and they would all be in the memory. */
const filesAtOnce = 2

/** What the two kinds of frames for untrusted pages decide differently. */
export interface FrameRules {
  session: Session
  isGuest: boolean
  /** Whether the frame may show another document. */
  mayGo(address: string): boolean
  /** The same for a frame within it. */
  mayInnerFrameGo(address: string): boolean
  /** What it was let to could not be had. */
  onFailure(error: unknown): void
  /** An address that wants a window of its own. */
  onAddress(url: string): void
  /** The frame has a process of its own from now on. */
  onProcess(session: CDPSession): void
}

/** A frame with an untrusted page: it gets files of its session, and no request of it reaches the network. */
export class SandboxedFrame {
  readonly element: FrameElement
  readonly id: string
  readonly rules: FrameRules
  /** Frames within it that have shown something. */
  #filled = new Set<string>()
  #shown = ""
  /** The file there. */
  #page: string | undefined
  #isRestoring = false
  #turns = new Semaphore(filesAtOnce)
  #sessions = new Set<CDPSession>()

  constructor(element: FrameElement, rules: FrameRules) {
    this.element = element
    this.id = element.frameId
    this.rules = rules
  }

  /** Takes over the session of this frame, of one within it or of a worker, before anything runs there. */
  takeOver(session: CDPSession, targetId: string): void {
    session.on("Fetch.requestPaused", event => {
      this.answer(session, event).catch(() => {})
    })
    session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }).catch(() => {})
    this.#sessions.add(session)
    session.once(CDPSessionEvent.Disconnected, () => this.#sessions.delete(session))
    if (targetId !== this.id) return
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id === this.id && !isGuestAddress(frame.url)) this.#restore()
    })
    this.rules.onProcess(session)
  }

  /** Ends the script that runs there, also in frames within it. */
  interrupt(): void {
    for (const session of this.#sessions) session.send("Runtime.terminateExecution").catch(() => {})
  }

  /** No request tells of a page that puts one of its own making in its place. */
  #restore(): void {
    if (!this.#shown) return
    this.#isRestoring = true
    this.element.go(this.#shown).catch(() => {})
  }

  /** From the shell's own world in the frame, or in one within it. */
  receive({ name, payload }: Protocol.Runtime.BindingCalledEvent, onKey: (input: InputEvent) => void): void {
    if (name !== shellBinding) return
    const message: ShellMessage = JSON.parse(payload)
    if (message.kind === "address") this.rules.onAddress(message.url)
    else if (message.kind === "escape") this.element.pressEscape()
    else if (message.kind === "key") onKey(message.input)
  }

  async answer(session: CDPSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    if (event.resourceType === "Document") return this.#answer(session, event)
    const turns = this.#turns
    await turns.take(async () => {
      // Nobody waits for the files of the page before this one.
      if (turns === this.#turns) await this.#answer(session, event)
    })
  }

  async #answer(session: CDPSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, resourceType, frameId } = event
    const isDocument = resourceType === "Document"
    const isMain = isDocument && frameId === this.id
    const { isGuest, session: partition } = this.rules
    const asker = {
      isGuest,
      resourceType: isMain ? "mainFrame" : isDocument ? "subFrame" : "other",
      page: isMain ? undefined : this.#page,
    } as const
    const isRestored = isMain && this.#isRestoring && request.url === this.#shown
    if (isMain) this.#isRestoring = false
    const isAdmitted = !isDocument || isRestored || this.#mayGo(request.url, frameId)
    let answer: FileAnswer
    try {
      if (!isAdmitted || request.method !== "GET" || !isGuestAddress(request.url)) throw new Error("Refused")
      answer = await answerFile(request, resourceType, asker, partition)
    } catch (error) {
      if (isMain && isAdmitted) this.rules.onFailure(error)
      // The document before it stays. After a failed request the browser's own page would take its place.
      if (isDocument) await session.send("Fetch.fulfillRequest", { requestId, responseCode: 204 })
      else await session.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" })
      return
    }
    const { path, status, headers, body } = answer
    if (isMain) {
      this.#shown = request.url
      this.#page = path
      this.#turns = new Semaphore(filesAtOnce)
    }
    // With its scripts it would leave again.
    if (isRestored) headers["Content-Security-Policy"] += ", sandbox"
    await session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body.toString("base64"),
    })
  }

  #mayGo(address: string, frameId: string): boolean {
    if (frameId === this.id) return this.rules.mayGo(address)
    const isFirst = !this.#filled.has(frameId)
    this.#filled.add(frameId)
    return isFirst || this.rules.mayInnerFrameGo(address)
  }
}
