import { EventEmitter } from "node:events"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { isGuestUrl } from "../../common/web-preview.ts"
import { app } from "../app/app.ts"
import { projectFolder } from "../app/folders.ts"
import type { Browser } from "../browser/browser.ts"
import type { CDPSession } from "../browser/connect.ts"
import { isDisplayGone } from "../browser/display.ts"
import { getBrowser } from "../browser/running-browser.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import type { ShellMessage } from "../page/messages.ts"
import { applyProxy } from "../session/page-proxy.ts"
import type { BrowserWindowOptions, EventsOf } from "../types.ts"
import { applicationWindows, forgetWindow, type ShellWindow } from "./application-windows.ts"
import { blankPage } from "./blank-page.ts"
import { frameDocuments } from "./frame-documents.ts"
import { OpenPage, type PageSource } from "./open-page.ts"
import { Overlays } from "./overlays.ts"
import { pageFiles } from "./page-files.ts"
import type { PageRequestHandler } from "./page-requests.ts"
import { grantPermissions } from "./permissions.ts"
import { readPersistedState, updatePersistedState } from "./persisted-state.ts"
import { Placement } from "./placement.ts"
import { recoverFromCrash } from "./recover-from-crash.ts"
import { unhandledInput } from "./unhandled-input.ts"
import { WebContents } from "./web-contents.ts"

const pageOrigin = "https://tessro.localhost"

/** What a window has only while it exists in the browser, also minimised. */
interface BrowserSide {
  browser: Browser
  page: OpenPage
  placement: Placement
}

export class BrowserWindow extends EventEmitter<EventsOf<ShellWindow>> implements ShellWindow {
  static getAllWindows = (): ShellWindow[] => [...applicationWindows]
  static getFocusedWindow = (): ShellWindow | null =>
    [...applicationWindows].find(window => window.isFocused()) ?? null

  readonly webContents = new WebContents()
  readonly overlays = new Overlays(message => {
    this.#whenInBrowser(({ page }) => page.sendToShellWorld(message))
  })
  #options: BrowserWindowOptions
  #source: PageSource | undefined
  #browserSide: Promise<BrowserSide> | undefined
  #placement: Placement | undefined
  /** Whether the application wants the window to be visible. The user may still have minimised it. */
  #shouldBeVisible: boolean
  #focused = false
  /** The page's own `visibilityState`. */
  #isPageVisible = true
  #painted = false
  #closing = false
  #destroyed = false

  constructor(options: BrowserWindowOptions) {
    super()
    this.#options = options
    this.#shouldBeVisible = options.show ?? true
    applicationWindows.add(this)
  }

  loadFile(path: string, { query = {} }: { query?: Record<string, string> } = {}): Promise<void> {
    const search = new URLSearchParams(query).toString()
    return this.#load(`${pageOrigin}/${search && `?${search}`}`, pageFiles(path))
  }

  loadURL(url: string): Promise<void> {
    return this.#load(url)
  }

  loadBlank(title: string): Promise<void> {
    return this.#load(`${pageOrigin}/`, blankPage(title))
  }

  #load(url: string, ...files: PageRequestHandler[]): Promise<void> {
    this.#source = {
      url,
      handlers: [...this.webContents.requestHandlers, ...files],
      frameHandlers: [frameDocuments(this.#options.frameDocuments)],
    }
    return this.#openPage(this.#source)
  }

  async #openPage(source: PageSource): Promise<void> {
    this.#browserSide ??= this.#open().catch(error => {
      this.#browserSide = undefined
      throw error
    })
    const { browser, page } = await this.#browserSide
    await applyProxy(browser).catch(error => console.warn("The window's proxy can't be set:", error))
    await page.load(source)
  }

  async #open(): Promise<BrowserSide> {
    const browser = await getBrowser()
    const opened = await browser.openPage(readPersistedState().background)
    const connection = await browser.connection
    grantPermissions(connection, pageOrigin)
    const placement = new Placement(connection, opened.targetId)
    const page = new OpenPage(opened, this.#readScript(), this.webContents, {
      onBridgeMessage: message => this.webContents.bridge.receive(message),
      onShellMessage: message => this.#receive(message),
      onFrameKey: input => {
        if (!this.webContents.offerKey(input)) unhandledInput.emit("press", input, this)
      },
      onOutsideUrl: url => this.#offerOutsideUrl(url),
      onDocument: () => this.overlays.handlePageGone(),
      onReady: (session, port) => this.webContents.bridge.open(session, port),
      onFirstPaint: () => this.#handleFirstPaint(),
      onLoad: () => {
        // A minimised window never paints.
        if (!this.#isPageVisible) this.#handleFirstPaint()
        this.webContents.emit("did-finish-load")
      },
      onCloseRequest: () => {
        this.#closing = this.agreesToClose()
        return this.#closing
      },
      onCrash: () => this.#recover(() => page.load(this.#source!)),
    })
    // The shell's own small windows for dialogs must not replace the application's handler.
    if (applicationWindows.has(this)) {
      browser.onForeignPage = (url, referrer) => {
        // The handler is only for URLs to which the application's own page has led, and not an untrusted one.
        if (referrer && !isGuestUrl(referrer)) this.#offerOutsideUrl(url)
      }
    }
    this.#placement = placement
    this.webContents.attach(connection, page)
    this.#place(placement, opened.session).catch(() => {})
    const closed = opened.closed.then(() => ({ crashed: false }))
    Promise.race([closed, browser.ended]).then(({ crashed }) => {
      page.end()
      this.#handlePageEnd(crashed)
    })
    return { browser, page, placement }
  }

  /**
   * Passes a URL to the handler that the application has set for new windows. Drops a URL of the page's own origin, as
   * after a middle click: outside the page, it leads nowhere.
   */
  #offerOutsideUrl(url: string): void {
    if (URL.parse(url)?.origin !== new URL(this.#source!.url).origin) this.webContents.offerOutsideUrl(url)
  }

  async #place(placement: Placement, page: CDPSession): Promise<void> {
    await placement.setFirstSize(this.#options, page)
    // The user had closed the window before the browser crashed, so it stays hidden.
    if (this.#painted && !this.#shouldBeVisible) await placement.setState("minimized")
  }

  #readScript(): string {
    const file = this.#options.webPreferences?.preload ?? join(projectFolder, "build/preload.js")
    return readFileSync(file, "utf8")
  }

  #handleFirstPaint(): void {
    if (this.#painted) return
    this.#painted = true
    this.emit("ready-to-show")
  }

  /**
   * Reopens the page after a crash. If the page was closed otherwise and the application wants to keep the window, that
   * counts as hidden, and `show` opens it again.
   */
  #handlePageEnd(crashed: boolean): void {
    this.#browserSide = undefined
    this.#placement = undefined
    this.#focused = false
    this.webContents.detach()
    this.overlays.handlePageGone()
    if (this.#closing) this.#destroy()
    else if (crashed) this.#recover(() => this.#openPage(this.#source!))
    else if (this.agreesToClose()) this.#destroy()
    else {
      this.#shouldBeVisible = false
      this.#quitWithDisplay().catch(() => {})
    }
  }

  /**
   * Quits the application if the display is gone: nobody could bring back the window. At a slow logout, the display
   * ends some time after the window.
   */
  async #quitWithDisplay(): Promise<void> {
    while (!this.#browserSide && !this.#destroyed) {
      if (await isDisplayGone(process.env)) return app.quit()
      await wait(2000)
    }
  }

  #destroy(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#shouldBeVisible = false
    this.#focused = false
    this.emit("closed")
    forgetWindow(this)
  }

  async #recover(reopen: () => Promise<void>): Promise<void> {
    // A dialog's own window isn't reopened. When the browser crashes, it would count as the main window's second crash.
    if (!applicationWindows.has(this)) return this.close()
    if (await recoverFromCrash(reopen)) return
    process.exitCode = 1
    this.#closing = true
    app.quit()
  }

  #receive(message: ShellMessage): void {
    if (message.kind === "key") unhandledInput.emit("press", message.input, this)
    else if (message.kind === "context-menu") unhandledInput.emit("context-menu", message.call, this)
    else if (message.kind === "overlay") this.overlays.receive(message)
    else if (message.kind === "background") updatePersistedState({ background: message.color })
    else if (message.kind === "state") this.#handleState(message)
  }

  #handleState({ focused, visible }: ShellMessage & { kind: "state" }): void {
    const restored = visible && !this.#isPageVisible
    this.#isPageVisible = visible
    if (restored && !this.#shouldBeVisible) {
      this.#shouldBeVisible = true
      this.emit("show")
    }
    if (focused !== this.#focused) {
      this.#focused = focused
      this.emit(focused ? "focus" : "blur")
    }
    this.#whenInBrowser(() => this.webContents.followZoom())
    this.#whenInBrowser(async ({ page, placement }) => {
      await placement.keepMinimum(this.#options, page.session)
      // Some window managers restore the window without the keyboard focus. A window that is about to be minimised must
      // not get this command, since it would come back.
      if (restored) await page.session.send("Page.bringToFront")
    })
  }

  /**
   * Runs a command as soon as the window exists in the browser. Drops the command if the window has none there. Ignores
   * all errors, since the browser's window can close at any time.
   */
  #whenInBrowser(command: (browserSide: BrowserSide) => unknown): void {
    this.#browserSide?.then(command).catch(() => {})
  }

  show(): void {
    if (this.#destroyed) return
    const wasShown = this.#shouldBeVisible
    this.#shouldBeVisible = true
    if (!this.#browserSide && this.#source) {
      this.#openPage(this.#source).catch(error => console.error("The window could not be opened:", error))
    }
    this.#whenInBrowser(async ({ page, placement }) => {
      const minimized = placement.state === "minimized"
      if (minimized) await placement.restore()
      await page.session.send("Page.bringToFront")
      if (minimized || !wasShown || !process.env.WAYLAND_DISPLAY) return
      // On Wayland, nothing reports that the desktop has minimised the window or keeps it behind others, where it would
      // stay.
      await wait(250)
      await placement.replaceWindow()
    })
    if (!wasShown) this.emit("show")
  }

  hide(): void {
    if (this.#destroyed || !this.#shouldBeVisible) return
    this.#shouldBeVisible = false
    this.#whenInBrowser(async ({ page, placement }) => {
      // The browser may show a dialog that asks whether to leave the page. After that, it brings the window to the
      // front.
      await page.leaveDialogClosed
      await wait(150)
      if (!this.#shouldBeVisible) await placement.setState("minimized")
    })
    this.emit("hide")
  }

  focus(): void {
    this.#whenInBrowser(({ page }) => page.session.send("Page.bringToFront"))
  }

  restore(): void {
    this.#whenInBrowser(({ placement }) => placement.restore())
  }

  minimize(): void {
    this.#whenInBrowser(({ placement }) => placement.setState("minimized"))
  }

  maximize(): void {
    this.#whenInBrowser(({ placement }) => placement.setState("maximized"))
  }

  unmaximize(): void {
    this.#whenInBrowser(({ placement }) => placement.setState("normal"))
  }

  toggleFullScreen(): void {
    this.#whenInBrowser(({ placement }) =>
      placement.setState(placement.state === "fullscreen" ? "normal" : "fullscreen"),
    )
  }

  agreesToClose(): boolean {
    const event = cancellableEvent()
    if (!this.#destroyed) this.emit("close", event)
    return !event.defaultPrevented
  }

  close(): void {
    if (this.#destroyed || !this.agreesToClose()) return
    this.#closing = true
    if (!this.#browserSide) this.#destroy()
    this.#whenInBrowser(async ({ browser, page }) =>
      (await browser.connection).send("Target.closeTarget", { targetId: page.targetId }),
    )
  }

  expectEnd(): void {
    this.#closing = true
  }

  isReady = (): boolean => this.#painted && this.#browserSide !== undefined
  /** On Wayland, nothing reports that the desktop has minimised the window. Only the focus shows that it is visible. */
  isVisible = (): boolean =>
    this.#shouldBeVisible && !this.isMinimized() && (this.#focused || !process.env.WAYLAND_DISPLAY)
  isMinimized = (): boolean => this.#shouldBeVisible && this.#placement?.state === "minimized"
  isMaximized = (): boolean => this.#placement?.state === "maximized"
  isDestroyed = (): boolean => this.#destroyed
  isFocused = (): boolean => this.#focused

  setWindowButtonPosition(): void {
    throw new Error("Moving the window's buttons is not supported on this platform.")
  }
}
