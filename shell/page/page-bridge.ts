import type { IpcRenderer } from "../types.ts"
import { fetchLarge } from "./fetch-large.ts"
import { Listeners } from "./listeners.ts"
import type { BridgeMessage, PageMessage, SentValue } from "./messages.ts"
import { packValue, unpackValue } from "./serialize-values.ts"

type PendingRequest = { resolve(value: unknown): void; reject(error: Error): void }

/** The page's end of the bridge: sends requests to the main process, and receives its events. */
export class PageBridge {
  readonly ipcRenderer: IpcRenderer
  #post: (message: BridgeMessage) => void
  #listeners = new Listeners()
  #requests = new Map<number, PendingRequest>()
  /** Large byte arrays of requests, by request id. The main process takes them with `takeLarge`. */
  #large = new Map<number, Uint8Array[]>()
  #lastId = 0
  /** Set while an event's large values are being fetched. Later events wait for it, to keep their order. */
  #eventQueue: Promise<void> | undefined

  constructor(post: (message: BridgeMessage) => void) {
    this.#post = post
    this.ipcRenderer = {
      invoke: (channel, ...args) => this.#invoke(channel, args),
      on: (channel, listener) => this.#listeners.add(channel, listener),
      once: (channel, listener) => this.#listeners.add(channel, listener, true),
      removeListener: (channel, listener) => this.#listeners.remove(channel, listener as never),
      removeAllListeners: channel => this.#listeners.removeAll(channel),
    }
  }

  #invoke(channel: string, args: unknown[]): Promise<unknown> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      const { tree, large } = packValue(args)
      this.#requests.set(id, { resolve, reject })
      if (large.length) this.#large.set(id, large)
      const sent: SentValue = large.length
        ? { tree, large: { id, sizes: large.map(bytes => bytes.length) } }
        : { tree }
      this.#post({ kind: "invoke", id, channel, args: sent })
    })
  }

  takeLarge(id: number): Blob[] {
    const large = this.#large.get(id) ?? []
    this.#large.delete(id)
    return large.map(bytes => new Blob([bytes as BlobPart]))
  }

  receive(message: PageMessage): void {
    if (message.kind === "event") this.#receiveEvent(message)
    else if (message.kind === "failure") this.#takeRequest(message.id)?.reject(new Error(message.message))
    else if (message.kind === "response") {
      const request = this.#takeRequest(message.id)
      if (request) unpackSent(message.value).then(request.resolve, request.reject)
    }
  }

  #takeRequest(id: number): PendingRequest | undefined {
    const request = this.#requests.get(id)
    this.#requests.delete(id)
    return request
  }

  #receiveEvent({ channel, args, untilHeard }: PageMessage & { kind: "event" }): void {
    const emit = (values: unknown) => this.#listeners.emit(channel, values as unknown[], untilHeard)
    if (!args.large && !this.#eventQueue) {
      emit(unpackValue({ tree: args.tree, large: [] }))
      return
    }
    const delivery = (this.#eventQueue ?? Promise.resolve())
      .then(() => unpackSent(args))
      .then(emit)
      .catch(reportError)
      .then(() => {
        if (this.#eventQueue === delivery) this.#eventQueue = undefined
      })
    this.#eventQueue = delivery
  }
}

async function unpackSent({ tree, large }: SentValue): Promise<unknown> {
  const { id, sizes } = large ?? { id: 0, sizes: [] }
  const bytes = sizes.map((size, index) => fetchLarge(id, index, size))
  return unpackValue({ tree, large: await Promise.all(bytes) })
}
