import type { OverlayMessage, ShellMessage } from "../page/messages.ts"

export interface OverlayEvents {
  onMessage(message: never): void
  /** The page below the overlay is gone. */
  onGone(): void
}

export interface OpenOverlay {
  send(message: unknown): void
  close(): void
}

/** The overlays that the shell has drawn above a window's page. */
export class Overlays {
  #send: (message: OverlayMessage) => void
  #open = new Map<number, OverlayEvents>()
  #lastId = 0

  constructor(send: (message: OverlayMessage) => void) {
    this.#send = send
  }

  /** Draws an overlay. `name` is a key of `drawFunctions` in the page's script. */
  open(name: string, content: unknown, events: OverlayEvents): OpenOverlay {
    const id = ++this.#lastId
    this.#open.set(id, events)
    this.#send({ kind: "open", id, name, content })
    return {
      send: message => this.#send({ kind: "message", id, message }),
      close: () => {
        if (this.#open.delete(id)) this.#send({ kind: "close", id })
      },
    }
  }

  receive({ id, message }: ShellMessage & { kind: "overlay" }): void {
    this.#open.get(id)?.onMessage(message as never)
  }

  handlePageGone(): void {
    const gone = [...this.#open.values()]
    this.#open.clear()
    for (const overlay of gone) overlay.onGone()
  }
}
