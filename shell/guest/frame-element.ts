import type { CDPSession } from "../browser/connect.ts"

/** A frame's element in the page around it. The shell uses it to navigate the frame, and to dispatch events there. */
export class FrameElement {
  readonly frameId: string
  #session: CDPSession
  #objectId: string

  constructor(session: CDPSession, frameId: string, objectId: string) {
    this.#session = session
    this.frameId = frameId
    this.#objectId = objectId
  }

  /** Navigates the frame, without a new entry in the window's history. */
  navigate(address: string): Promise<void> {
    return this.#call("function (address) { this.contentWindow.location.replace(address) }", address)
  }

  /** Dispatches an event, which also reaches the elements around the frame. */
  dispatch(type: string, detail: object = {}): void {
    const dispatch = `function (type, detail) {
      this.dispatchEvent(Object.assign(new Event(type, { bubbles: true, composed: true }), detail))
    }`
    this.#call(dispatch, type, detail).catch(() => {})
  }

  /** Dispatches an Escape key, as if the page around the frame had the focus. */
  pressEscape(): void {
    const press = `function () {
      const key = { key: "Escape", code: "Escape", bubbles: true, composed: true, cancelable: true }
      for (const type of ["keydown", "keyup"]) this.dispatchEvent(new KeyboardEvent(type, key))
    }`
    this.#call(press).catch(() => {})
  }

  /** Lets the browser free the element, which it keeps for the main process. */
  release(): void {
    this.#session.send("Runtime.releaseObject", { objectId: this.#objectId }).catch(() => {})
  }

  async #call(functionDeclaration: string, ...values: unknown[]): Promise<void> {
    await this.#session.send("Runtime.callFunctionOn", {
      objectId: this.#objectId,
      functionDeclaration,
      arguments: values.map(value => ({ value })),
      silent: true,
    })
  }
}
