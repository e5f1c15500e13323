import type { CDPSession } from "../browser/connect.ts"
import { shellWorld } from "./frame-scripts.ts"

type World = "page" | "shell"

/** The script contexts of the page itself. Messages from any other context come from a frame. */
export class FrameContexts {
  #topFrame: string
  #top = new Map<number, World>()

  constructor(session: CDPSession, topFrame: string) {
    this.#topFrame = topFrame
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.auxData?.frameId !== this.#topFrame) return
      if (context.auxData.isDefault) this.#top.set(context.id, "page")
      else if (context.name === shellWorld) this.#top.set(context.id, "shell")
    })
    session.on("Runtime.executionContextDestroyed", event => this.#top.delete(event.executionContextId))
    session.on("Runtime.executionContextsCleared", () => this.#top.clear())
  }

  isTop = (context: number, world: World): boolean => this.#top.get(context) === world
}
