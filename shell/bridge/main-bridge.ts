import type { CDPSession } from "../browser/connect.ts"
import type { BridgeMessage, PageMessage, SentValue } from "../page/messages.ts"
import { packValue, unpackValue } from "../page/serialize-values.ts"
import type { WebContents } from "../types.ts"
import { handleRequest } from "./ipc-main.ts"
import { LargeValues } from "./large-values.ts"
import { filePath, readBlob, takeObjects } from "./remote-objects.ts"

/** Characters. The page fetches longer texts: as a call's argument, each MB would block the page for 60 ms. */
const maxArgumentLength = 128 * 1024

/** Characters. Later responses may overtake one of this length, such as a chat of thousands of messages. */
const slowTextLength = 4 * 1024 * 1024

interface Page {
  session: CDPSession
  port: string
}

/** The main process's end of the bridge. It outlives the pages: each page that loads has a new port. */
export class MainBridge {
  #sender: WebContents
  #page: Page | undefined
  #outbox: PageMessage[] = []
  #sending = false
  /** Set while a slow response is on its way. Settles when the page has it. */
  #slowResponse: Promise<void> | undefined
  #large = new LargeValues()
  readonly serveLargeValues = this.#large.serve

  constructor(sender: WebContents) {
    this.#sender = sender
  }

  /** Drops responses to the previous page, and events that were sent without `untilHeard`. */
  open(session: CDPSession, port: string): void {
    this.#large.clear()
    this.#outbox = this.#outbox.filter(waitsForListener)
    this.#page = { session, port }
    this.#flush()
  }

  close(): void {
    this.#page = undefined
    this.#outbox = this.#outbox.filter(waitsForListener)
  }

  /** Sends an event. With `untilHeard`, the event is queued until there is a page that listens on the channel. */
  send(channel: string, args: unknown[], untilHeard = false): void {
    if (!this.#page && !untilHeard) return
    // Only in events do large texts travel separately. A response with such a text would be overtaken by later
    // messages.
    const packed = this.#pack(args, true)
    this.#post({ kind: "event", channel, args: packed, untilHeard: untilHeard || undefined })
  }

  receive(message: BridgeMessage): void {
    if (message.kind === "invoke") this.#handleInvoke(message).catch(() => {})
    if (message.kind === "files") this.#findPaths(message.id).catch(() => {})
  }

  #pack(value: unknown, textsApart = false): SentValue {
    const { tree, large } = packValue(value, textsApart)
    if (!large.length) return { tree }
    return { tree, large: { id: this.#large.keep(large), sizes: large.map(bytes => bytes.length) } }
  }

  async #handleInvoke({ id, channel, args }: BridgeMessage & { kind: "invoke" }): Promise<void> {
    const page = this.#page
    if (!page) return
    const { session, port } = page
    let response: PageMessage
    try {
      const large = args.large
        ? await takeObjects(session, port, "takeLarge", args.large.id, blob => readBlob(session, blob))
        : []
      const values = unpackValue({ tree: args.tree, large }) as unknown[]
      const value = await handleRequest(channel, { sender: this.#sender }, values)
      if (this.#page !== page) return
      response = { kind: "response", id, value: this.#pack(value) }
    } catch (error) {
      response = { kind: "failure", id, message: error instanceof Error ? error.message : String(error) }
    }
    if (this.#page === page) this.#post(response)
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

  /** Makes one call at a time. Messages that are queued meanwhile share the next one. */
  #flush(): void {
    if (this.#sending || !this.#page) return
    const page = this.#page
    // An event after a response is sent in a later call: code that awaits the response must get it first.
    const next = this.#outbox.findIndex(({ kind }, index) => {
      const isAfterResponse = index > 0 ? this.#outbox[index - 1]!.kind !== "event" : this.#slowResponse
      return kind === "event" && isAfterResponse
    })
    const messages = this.#outbox.splice(0, next < 0 ? this.#outbox.length : next)
    if (!messages.length) return
    this.#sending = true
    this.#deliver(page, messages)
      .catch(() => this.#fail(page, messages))
      .finally(() => {
        this.#sending = false
        this.#flush()
      })
  }

  #fail(page: Page, messages: PageMessage[]): void {
    if (this.#page === page) this.close()
    this.#outbox.unshift(...messages.filter(waitsForListener))
  }

  async #deliver(page: Page, messages: PageMessage[]): Promise<void> {
    const text = JSON.stringify(messages)
    if (text.length <= maxArgumentLength) return deliverText(page, text)
    if (text.length < slowTextLength || messages[0]!.kind === "event") return this.#deliverLong(page, text)
    await this.#slowResponse
    this.#slowResponse = this.#deliverLong(page, text)
      .catch(() => this.#fail(page, messages))
      .finally(() => {
        this.#slowResponse = undefined
        this.#flush()
      })
  }

  async #deliverLong(page: Page, text: string): Promise<void> {
    const bytes = new TextEncoder().encode(text)
    const id = this.#large.keep([bytes])
    const declaration = "function (id, size) { return this.receiveLarge(id, size) }"
    const { exceptionDetails } = await callPort(page, declaration, id, bytes.length)
    if (!exceptionDetails) return
    this.#large.drop(id)
    await deliverText(page, text)
  }
}

async function deliverText(page: Page, text: string): Promise<void> {
  await callPort(page, "function (messages) { this.receive(messages) }", text)
}

const callPort = ({ session, port }: Page, functionDeclaration: string, ...values: unknown[]) =>
  session.send("Runtime.callFunctionOn", {
    objectId: port,
    functionDeclaration,
    arguments: values.map(value => ({ value })),
    awaitPromise: true,
    silent: true,
  })

const waitsForListener = (message: PageMessage) => message.kind === "event" && Boolean(message.untilHeard)
