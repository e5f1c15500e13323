import type { CDPSession } from "../browser/connect.ts"

/** The frame's element in the page around it: whatever is done with the frame from outside goes through it. */
export class FrameElement {
  readonly frameId: string
  #session: CDPSession
  #objectId: string

  constructor(session: CDPSession, frameId: string, objectId: string) {
    this.#session = session
    this.frameId = frameId
    this.#objectId = objectId
  }

  /** Without a new entry in the window's history. */
  go(address: string): Promise<void> {
    return this.#call("function (address) { this.contentWindow.location.replace(address) }", address)
  }

  /** What holds the frame hears it too. */
  tell(type: string, detail: object = {}): void {
    const dispatch = `function (type, detail) {
      this.dispatchEvent(Object.assign(new Event(type, { bubbles: true, composed: true }), detail))
    }`
    this.#call(dispatch, type, detail).catch(() => {})
  }

  /** As if the page around it had the focus. */
  pressEscape(): void {
    const press = `function () {
      const key = { key: "Escape", code: "Escape", bubbles: true, composed: true, cancelable: true }
      for (const type of ["keydown", "keyup"]) this.dispatchEvent(new KeyboardEvent(type, key))
    }`
    this.#call(press).catch(() => {})
  }

  /** The browser would keep it for the main process. */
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
