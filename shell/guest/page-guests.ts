import type { Protocol } from "puppeteer-core"
import type { CDPSession } from "../browser/connect.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import type { GuestMessage } from "../page/messages.ts"
import { session as sessions } from "../session/session.ts"
import type { WebContents } from "../types.ts"
import { FrameElement } from "./frame-element.ts"
import { GuestContents } from "./guest-contents.ts"
import { findPlainFrame } from "./plain-frame.ts"
import type { SandboxedFrame } from "./sandboxed-frame.ts"

/**
 * The frames with untrusted pages in the window's page. They are recognised by id, since any frame can request any URL.
 * In the shell, a guest is such a page in an element `tessro-guest`. In the gateway, guests are people.
 */
export class PageGuests {
  #session: CDPSession
  #port: () => Promise<string | undefined>
  #contents: WebContents
  #guests = new Map<number, GuestContents>()
  #frames = new Map<string, SandboxedFrame>()

  /** `port` returns the object id of the page's `BridgePort`. */
  constructor(session: CDPSession, port: () => Promise<string | undefined>, contents: WebContents) {
    this.#session = session
    this.#port = port
    this.#contents = contents
    session.on("Page.frameDetached", ({ frameId, reason }) => {
      // With the reason "swap", the frame only moves to a process of its own.
      if (reason !== "remove") return
      this.#frames.get(frameId)?.element.release()
      this.#frames.delete(frameId)
    })
  }

  findFrame = (id: string): SandboxedFrame | undefined => this.#frames.get(id)

  /** To be called when the page's document is gone, and all frames with it. */
  clear(): void {
    for (const guest of this.#guests.values()) guest.destroy()
    this.#guests.clear()
    this.#frames.clear()
  }

  interrupt(): void {
    for (const frame of this.#frames.values()) frame.interrupt()
  }

  receive(message: GuestMessage): void {
    if (message.kind === "guest") this.#admit(message.id, message.attributes)
    else {
      this.#guests.get(message.id)?.destroy()
      this.#guests.delete(message.id)
    }
  }

  #admit(id: number, attributes: Record<string, string>): void {
    const event = cancellableEvent()
    if (!this.#contents.emit("will-attach-webview", event, attributes) || event.defaultPrevented) return
    const element = this.#findElement(id)
    const guest = new GuestContents(sessions.fromPartition(attributes.partition ?? ""), element)
    element.then(found => this.#frames.set(found.frameId, guest.createFrame(found))).catch(() => {})
    this.#guests.set(id, guest)
    this.#contents.emit("did-attach-webview", guest)
  }

  async #findElement(id: number): Promise<FrameElement> {
    const { result } = await this.#session.send("Runtime.callFunctionOn", {
      objectId: await this.#port(),
      functionDeclaration: "function (id) { return this.takeGuest(id) }",
      arguments: [{ value: id }],
    })
    const { objectId } = result
    if (!objectId) throw new Error("The element has left the document.")
    const { node } = await this.#session.send("DOM.describeNode", { objectId })
    return new FrameElement(this.#session, node.frameId!, objectId)
  }

  /** Answers the request for a frame's first document, which still comes from the page's own process. */
  async answerFirstRequest(event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { frameId, requestId, request } = event
    const frame = this.#frames.get(frameId) ?? (await findPlainFrame(this.#session, frameId, request.url))
    if (!frame) {
      await this.#session.send("Fetch.fulfillRequest", { requestId, responseCode: 204 })
      return
    }
    this.#frames.set(frameId, frame)
    await frame.answer(this.#session, event)
  }
}
