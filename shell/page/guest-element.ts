import type { GuestMessage } from "./messages.ts"

/** `allow-forms` lets a page hear of its own forms; what it may send is for the main process to say. */
const permissions = "allow-scripts allow-forms"

/**
 * Makes the element "tessro-guest" known, which shows an untrusted page in a frame. The main process fills that, and
 * tells the element what becomes of it. The element must not move within the document: its page would be lost.
 * Answers with the way to a frame by its number.
 */
export function defineGuestElement(
  post: (message: GuestMessage) => void,
): (id: number) => HTMLIFrameElement | undefined {
  const frames = new Map<number, HTMLIFrameElement>()
  let lastId = 0

  class GuestElement extends HTMLElement {
    #id = 0
    #isLoading = false
    #root = this.attachShadow({ mode: "closed" })

    constructor() {
      super()
      this.addEventListener("did-start-loading", () => {
        this.#isLoading = true
      })
      this.addEventListener("did-stop-loading", () => {
        this.#isLoading = false
      })
    }

    isLoading = () => this.#isLoading

    connectedCallback() {
      this.#id = ++lastId
      const frame = document.createElement("iframe")
      frame.setAttribute("sandbox", permissions)
      frame.title = this.title
      frame.style.cssText = "display: block; width: 100%; height: 100%; border: 0; color-scheme: light"
      this.#root.replaceChildren(frame)
      frames.set(this.#id, frame)
      const attributes = Object.fromEntries([...this.attributes].map(({ name, value }) => [name, value]))
      post({ kind: "guest", id: this.#id, attributes })
    }

    disconnectedCallback() {
      frames.delete(this.#id)
      post({ kind: "guest-gone", id: this.#id })
    }
  }
  customElements.define("tessro-guest", GuestElement)
  return id => frames.get(id)
}
