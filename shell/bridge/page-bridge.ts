import { promisify } from "node:util"
import { gzip } from "node:zlib"
import type { CDPSession } from "../browser/connect.ts"
import { type BridgeMessage, largeValuePath, type PageMessage, type SentValue } from "../page/messages.ts"
import { packValue, unpackValue } from "../page/values.ts"
import type { WebContents } from "../types.ts"
import type { PageRequestHandler } from "../window/page-requests.ts"
import { handleRequest } from "./ipc-main.ts"
import { filePath, readBlob, takeObjects } from "./remote-objects.ts"

/** What travels at once. Whatever else is said meanwhile waits for the end of a piece only. */
const pieceBytes = 4 * 1024 * 1024

/** A longer text is fetched by the page. As a call's argument each MB of it would hold up the page for 60 ms. */
const longestArgument = 128 * 1024

interface Page {
  session: CDPSession
  port: string
}

/** The main process's end of the bridge. It outlives the pages: each one that loads brings a new port. */
export class PageBridge {
  #sender: WebContents
  #page: Page | undefined
  #outbox: PageMessage[] = []
  #sending = false
  #large = new Map<number, Uint8Array[]>()
  #lastId = 0

  constructor(sender: WebContents) {
    this.#sender = sender
  }

  /** Answers to the page before, and events that nobody waits for, end here. */
  open(session: CDPSession, port: string): void {
    this.#large.clear()
    this.#outbox = this.#outbox.filter(isLasting)
    this.#page = { session, port }
    this.#flush()
  }

  close(): void {
    this.#page = undefined
    this.#outbox = this.#outbox.filter(isLasting)
  }

  /** With `untilHeard` the event waits for a page, and there for the first that listens. */
  send(channel: string, args: unknown[], untilHeard = false): void {
    if (!this.#page && !untilHeard) return
    // Only here: whatever is said after an answer would overtake a text that travels apart.
    const packed = this.#pack(args, true)
    this.#post({ kind: "event", channel, args: packed, untilHeard: untilHeard || undefined })
  }

  receive(message: BridgeMessage): void {
    if (message.kind === "invoke") this.#answer(message).catch(() => {})
    if (message.kind === "files") this.#findPaths(message.id).catch(() => {})
  }

  serveLargeValues: PageRequestHandler = ({ url }) => {
    if (!url.pathname.startsWith(largeValuePath)) return undefined
    const [id = 0, index = 0, start = 0] = url.pathname.slice(largeValuePath.length).split("/").map(Number)
    const values = this.#large.get(id)
    const bytes = values?.[index]
    if (!bytes) return { status: 404 }
    const end = start + pieceBytes
    if (end >= bytes.length) delete values[index]
    if (!values.some(Boolean)) this.#large.delete(id)
    return { body: bytes.subarray(start, end) }
  }

  #pack(value: unknown, textsApart = false): SentValue {
    const { tree, large } = packValue(value, textsApart)
    if (!large.length) return { tree }
    return { tree, large: { id: this.#keepLarge(large), sizes: large.map(bytes => bytes.length) } }
  }

  #keepLarge(values: Uint8Array[]): number {
    this.#large.set(++this.#lastId, values)
    return this.#lastId
  }

  async #answer({ id, channel, args }: BridgeMessage & { kind: "invoke" }): Promise<void> {
    const page = this.#page
    if (!page) return
    const { session, port } = page
    let answer: PageMessage
    try {
      const large = args.large
        ? await takeObjects(session, port, "takeLarge", args.large.id, blob => readBlob(session, blob))
        : []
      const values = unpackValue({ tree: args.tree, large }) as unknown[]
      const value = await handleRequest(channel, { sender: this.#sender }, values)
      if (this.#page !== page) return
      answer = { kind: "answer", id, value: this.#pack(value) }
    } catch (error) {
      answer = { kind: "failure", id, message: error instanceof Error ? error.message : String(error) }
    }
    if (this.#page === page) this.#post(answer)
  }

  async #findPaths(id: number): Promise<void> {
    const page = this.#page
    if (!page) return
    const { session, port } = page
    const paths = await takeObjects(session, port, "takeFiles", id, file => filePath(session, file))
    if (this.#page === page) this.#post({ kind: "paths", id, paths })
  }

  #post(message: PageMessage): void {
    this.#outbox.push(message)
    this.#flush()
  }

  /** One call at a time: what comes meanwhile goes together in the next. */
  #flush(): void {
    if (this.#sending || !this.#page || !this.#outbox.length) return
    this.#sending = true
    const page = this.#page
    // An event after an answer goes in the next call: whoever awaits the answer must have it before the event.
    const next = this.#outbox.findIndex(
      ({ kind }, index) => kind === "event" && index > 0 && this.#outbox[index - 1]!.kind !== "event",
    )
    const messages = this.#outbox.splice(0, next < 0 ? this.#outbox.length : next)
    this.#deliver(page, JSON.stringify(messages))
      .catch(() => {
        if (this.#page === page) this.close()
        this.#outbox.unshift(...messages.filter(isLasting))
      })
      .finally(() => {
        this.#sending = false
        this.#flush()
      })
  }

  async #deliver({ session, port }: Page, messages: string): Promise<void> {
    const call = (functionDeclaration: string, ...values: unknown[]) =>
      session.send("Runtime.callFunctionOn", {
        objectId: port,
        functionDeclaration,
        arguments: values.map(value => ({ value })),
        awaitPromise: true,
        silent: true,
      })
    if (messages.length > longestArgument) {
      // A long chat is 20 MB, and everything else that is to be said waits for it.
      const bytes = await promisify(gzip)(messages, { level: 1 })
      const id = this.#keepLarge([bytes])
      const { exceptionDetails } = await call(
        "function (id, size) { return this.receiveLarge(id, size) }",
        id,
        bytes.length,
      )
      if (!exceptionDetails) return
      this.#large.delete(id)
    }
    await call("function (messages) { this.receive(messages) }", messages)
  }
}

const isLasting = (message: PageMessage) => message.kind === "event" && Boolean(message.untilHeard)
