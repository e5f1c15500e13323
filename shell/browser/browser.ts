import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "puppeteer-core"
import { type CDPSession, type Connection, connect } from "./connect.ts"
import { followWords, isForbidden, startFailure } from "./start-failure.ts"
import { startPage, startPageId } from "./start-page.ts"

export interface BrowserCommand {
  program: string
  profile: string
  browserFlags: (startPage: string) => string[]
  windowFlags: (startPage: string) => string[]
  headless: boolean
  env: NodeJS.ProcessEnv
}

export interface BrowserPage {
  targetId: string
  session: CDPSession
  closed: Promise<void>
}

/** One browser process with the windows that it shows. */
export class Browser {
  readonly headless: boolean
  readonly connection: Promise<Connection>
  /** Whether it ended by a crash; without one, its last window was closed. */
  readonly ended: Promise<{ crashed: boolean }>
  /** Told of each page that was opened past the shell, and of the page that names it. It is closed before it loads. */
  onForeignPage: (url: string, referrer: string) => void = () => {}

  #command: BrowserCommand
  #process: ChildProcess
  #words: () => string
  #firstPage: string | undefined = randomUUID()
  #awaited = new Map<string, (page: BrowserPage) => void>()
  #known = new Set<string>()
  /** Of every page that ever showed up, the foreign ones too. */
  #windows = new Set<string>()
  #pages = new Map<string, () => void>()
  /** Also while it still runs: it ends with its last window. */
  isEnding = false

  constructor(command: BrowserCommand, background: string) {
    this.#command = command
    this.headless = command.headless
    // A process group of its own: Ctrl+C in the terminal would otherwise end it before the application can.
    this.#process = spawn(command.program, command.browserFlags(startPage(this.#firstPage!, background)), {
      detached: true,
      env: command.env,
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    })
    this.#words = followWords(this.#process.stderr!)
    this.#process.stderr!.on("data", () => this.#endIfForbidden(this.#words()))
    this.ended = new Promise(resolve => {
      const end = (crashed: boolean) => {
        this.isEnding = true
        resolve({ crashed })
      }
      this.#process.once("error", () => end(true))
      this.#process.once("exit", code => end(code !== 0))
    })
    this.connection = this.#connect()
    this.connection.catch(() => {})
  }

  async #connect(): Promise<Connection> {
    const connection = await connect(this.#process)
    connection.on("Target.targetCreated", ({ targetInfo }) => {
      this.#windows.add(targetInfo.targetId)
      this.#consider(connection, targetInfo)
    })
    connection.on("Target.targetDestroyed", ({ targetId }) => {
      const closed = this.#pages.get(targetId)
      if (!closed) return
      this.#pages.delete(targetId)
      this.isEnding = !this.#pages.size
      closed()
    })
    connection.on("Target.targetInfoChanged", ({ targetInfo }) => this.#consider(connection, targetInfo))
    connection.on("Fetch.requestPaused", event => this.#considerDocument(connection, event))
    // What the window's own page asks for is answered before it comes here.
    const patterns = [{ urlPattern: "*", resourceType: "Document" as const }]
    connection.send("Fetch.enable", { patterns }).catch(() => {})
    // Not awaited: `openPage` must be waiting before the first page is reported.
    connection
      .send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] })
      .catch(() => {})
    return connection
  }

  /** Opens a window that still shows nothing. */
  async openPage(background = ""): Promise<BrowserPage> {
    const id = this.#firstPage ?? randomUUID()
    const page = new Promise<BrowserPage>(resolve => this.#awaited.set(id, resolve))
    if (this.#firstPage) this.#firstPage = undefined
    else await this.#openWindow(startPage(id, background))
    const opened = await Promise.race([page, this.ended])
    if ("crashed" in opened) {
      // What it wrote last may still be on its way.
      await wait(100)
      throw startFailure(this.#command, this.#words())
    }
    return opened
  }

  async #openWindow(url: string): Promise<void> {
    const connection = await this.connection
    if (this.headless) await connection.send("Target.createTarget", { url, newWindow: true })
    // Started again with the same profile, the browser opens the window in the process that runs.
    else
      spawn(this.#command.program, this.#command.windowFlags(url), {
        stdio: "ignore",
        env: this.#command.env,
      }).on("error", () => {})
  }

  #consider(connection: Connection, { targetId, type, url }: Protocol.Target.TargetInfo): void {
    if (type !== "page" || this.#known.has(targetId) || !url || url.startsWith("devtools:")) return
    this.#known.add(targetId)
    const id = startPageId(url)
    const resolve = id && this.#awaited.get(id)
    if (resolve) {
      this.#awaited.delete(id)
      const closed = new Promise<void>(resolve => this.#pages.set(targetId, resolve))
      connection.createSession({ targetId } as Protocol.Target.TargetInfo).then(
        session => resolve({ targetId, session, closed }),
        error => this.#endIfForbidden(error.message),
      )
    } else {
      connection.send("Target.closeTarget", { targetId }).catch(() => {})
    }
  }

  /** A page in a frame could carry data out with the address of a new window, even of one that closes at once. */
  #considerDocument(connection: Connection, event: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, frameId, request } = event
    const isForeign = this.#windows.has(frameId) && !this.#pages.has(frameId)
    if (isForeign) this.onForeignPage(request.url, request.headers.Referer ?? "")
    connection
      .send(isForeign ? "Fetch.failRequest" : "Fetch.continueRequest", {
        requestId,
        ...(isForeign && { errorReason: "Aborted" as const }),
      })
      .catch(() => {})
  }

  /** Lets it write down what it holds, and ends it by force when it doesn't come to an end. */
  async close(): Promise<void> {
    const { pid } = this.#process
    if (!pid) return
    this.connection.then(connection => connection.send("Browser.close")).catch(() => {})
    const late = await Promise.race([this.ended.then(() => false), wait(3000, true, { ref: false })])
    if (!late) return
    this.#kill(pid)
    await this.ended
  }

  /** Where an administrator forbids to speak to it, it would stay, with an empty window. */
  #endIfForbidden(words: string): void {
    if (!isForbidden(words) || this.isEnding) return
    this.#words = () => words
    this.#kill(this.#process.pid!)
  }

  #kill(pid: number): void {
    try {
      process.kill(-pid, "SIGKILL")
    } catch {
      // It has ended meanwhile.
    }
  }
}
