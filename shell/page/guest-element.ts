import type { GuestMessage } from "./messages.ts"

/** With `allow-forms`, a page gets its own forms' events. The main process decides what it may send. */
const sandboxFlags = "allow-scripts allow-forms"

/**
 * Defines the element `tessro-guest`, which shows an untrusted page in a frame. The main process loads the page, and
 * dispatches events on the element. It must not be moved within the document, which would end its page. Returns a
 * function that finds an element's frame by the id in its messages.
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
      frame.setAttribute("sandbox", sandboxFlags)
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
