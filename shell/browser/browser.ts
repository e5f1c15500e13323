import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "puppeteer-core"
import { type CDPSession, type Connection, connect } from "./connect.ts"
import { followErrorOutput, isForbidden, startFailure } from "./start-failure.ts"
import { startPageId, startPageUrl } from "./start-page.ts"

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
  /** `crashed` is false if the process ended regularly, as after its last window was closed. */
  readonly ended: Promise<{ crashed: boolean }>
  /**
   * Called when the browser has opened a page without the shell, with its URL and that of the page that led there. The
   * new page is closed before it loads.
   */
  onForeignPage: (url: string, referrer: string) => void = () => {}

  #command: BrowserCommand
  #process: ChildProcess
  #readErrorOutput: () => string
  #firstPageId: string | undefined = randomUUID()
  #pendingPages = new Map<string, (page: BrowserPage) => void>()
  #handledPageIds = new Set<string>()
  /** The target ids of all pages that ever appeared, foreign ones included. */
  #seenPageIds = new Set<string>()
  #pages = new Map<string, () => void>()
  /** Whether the process has ended or is about to: it ends with its last window. */
  isEnding = false

  constructor(command: BrowserCommand, background: string) {
    this.#command = command
    this.headless = command.headless
    // With a process group of its own, the browser isn't ended by Ctrl+C in the terminal before the application can do
    // so.
    this.#process = spawn(
      command.program,
      command.browserFlags(startPageUrl(this.#firstPageId!, background)),
      {
        detached: true,
        env: command.env,
        stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      },
    )
    this.#readErrorOutput = followErrorOutput(this.#process.stderr!)
    this.#process.stderr!.on("data", () => this.#endIfForbidden(this.#readErrorOutput()))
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
      this.#seenPageIds.add(targetInfo.targetId)
      this.#acceptOrClose(connection, targetInfo)
    })
    connection.on("Target.targetDestroyed", ({ targetId }) => {
      const closed = this.#pages.get(targetId)
      if (!closed) return
      this.#pages.delete(targetId)
      this.isEnding = !this.#pages.size
      closed()
    })
    connection.on("Target.targetInfoChanged", ({ targetInfo }) => this.#acceptOrClose(connection, targetInfo))
    connection.on("Fetch.requestPaused", event => this.#handleDocumentRequest(connection, event))
    // Requests for the window's own page don't get here: they are answered in that page's session first.
    const patterns = [{ urlPattern: "*", resourceType: "Document" as const }]
    connection.send("Fetch.enable", { patterns }).catch(() => {})
    return connection
  }

  /** Opens a window, which shows an empty page at first. */
  async openPage(background = ""): Promise<BrowserPage> {
    const id = this.#firstPageId ?? randomUUID()
    const page = new Promise<BrowserPage>(resolve => this.#pendingPages.set(id, resolve))
    if (this.#firstPageId) {
      this.#firstPageId = undefined
      // Only now does the browser report its pages: if it had reported the first one before this call, that would have
      // been closed as a foreign page.
      this.connection
        .then(connection =>
          connection.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
        )
        .catch(() => {})
    } else await this.#openWindow(startPageUrl(id, background))
    const opened = await Promise.race([page, this.ended])
    if ("crashed" in opened) {
      // The end of the browser's error output may still be on its way.
      await wait(100)
      throw startFailure(this.#command, this.#readErrorOutput())
    }
    return opened
  }

  async #openWindow(url: string): Promise<void> {
    const connection = await this.connection
    if (this.headless) await connection.send("Target.createTarget", { url, newWindow: true })
    // If the browser is started again with the same profile, the running process opens the window.
    else
      spawn(this.#command.program, this.#command.windowFlags(url), {
        stdio: "ignore",
        env: this.#command.env,
      }).on("error", () => {})
  }

  #acceptOrClose(connection: Connection, { targetId, type, url }: Protocol.Target.TargetInfo): void {
    if (type !== "page" || this.#handledPageIds.has(targetId) || !url || url.startsWith("devtools:")) return
    this.#handledPageIds.add(targetId)
    const id = startPageId(url)
    const resolve = id && this.#pendingPages.get(id)
    if (resolve) {
      this.#pendingPages.delete(id)
      const closed = new Promise<void>(resolve => this.#pages.set(targetId, resolve))
      connection.createSession({ targetId } as Protocol.Target.TargetInfo).then(
        session => resolve({ targetId, session, closed }),
        error => this.#endIfForbidden(error.message),
      )
    } else {
      connection.send("Target.closeTarget", { targetId }).catch(() => {})
    }
  }

  /**
   * Aborts what foreign pages request. A framed page could otherwise send data out in the URL of a new window, even of
   * one that is closed immediately.
   */
  #handleDocumentRequest(connection: Connection, event: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, frameId, request } = event
    const isForeign = this.#seenPageIds.has(frameId) && !this.#pages.has(frameId)
    if (isForeign) this.onForeignPage(request.url, request.headers.Referer ?? "")
    connection
      .send(isForeign ? "Fetch.failRequest" : "Fetch.continueRequest", {
        requestId,
        ...(isForeign && { errorReason: "Aborted" as const }),
      })
      .catch(() => {})
  }

  /** Closes the browser, so that it can store its data. Kills it if it hasn't ended after three seconds. */
  async close(): Promise<void> {
    const { pid } = this.#process
    if (!pid) return
    this.connection.then(connection => connection.send("Browser.close")).catch(() => {})
    const hasTimedOut = await Promise.race([this.ended.then(() => false), wait(3000, true, { ref: false })])
    if (!hasTimedOut) return
    this.#kill(pid)
    await this.ended
  }

  /** Kills the browser if a policy doesn't let the shell control it. It would stay open with an empty window. */
  #endIfForbidden(errorOutput: string): void {
    if (!isForbidden(errorOutput) || this.isEnding) return
    this.#readErrorOutput = () => errorOutput
    this.#kill(this.#process.pid!)
  }

  #kill(pid: number): void {
    try {
      process.kill(-pid, "SIGKILL")
    } catch {
      // The process has ended meanwhile.
    }
  }
}
