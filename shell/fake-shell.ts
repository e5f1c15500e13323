/**
 * A fake of the shell for unit tests: the same interface and rules in memory, without a window. Tests use what it has
 * beyond the real one, such as `sent` and `invoke`.
 */

import { EventEmitter } from "node:events"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { cancellableEvent } from "./cancellable-event.ts"
import type {
  App,
  AutoUpdater,
  BrowserWindow as BrowserWindowShape,
  DesktopShell,
  Dialog,
  EventsOf,
  FileRequest,
  IpcMain,
  IpcMainEvent,
  MenuItemOptions,
  Menu as MenuShape,
  NativeImage,
  Net,
  ProxyConfig,
  SafeStorage,
  Session,
  SessionClass,
  Tray as TrayShape,
  WebContents,
} from "./types.ts"
import { ReleaseUpdater } from "./updater/release-updater.ts"

class FakeApp extends EventEmitter<EventsOf<App>> implements App {
  isPackaged = false
  readonly commandLine = { appendSwitch() {} }
  #userData = join(tmpdir(), `tessro-test-${process.pid}`)

  getAppPath = () => process.cwd()
  getName = () => "Tessro"
  getVersion = () => "0.0.0-test"
  getLocale = () => "en-US"
  getPreferredSystemLanguages = () => ["en-US"]
  getResourcesPath = () => process.cwd()
  getPath = (name: "userData" | "home" | "exe") =>
    ({ userData: this.#userData, home: homedir(), exe: process.execPath })[name]
  setPath(_name: "userData", path: string) {
    this.#userData = path
  }
  disableHardwareAcceleration() {}
  getWindowClasses = (): [string, string] => ["first-class", "later-class"]
  setAppUserModelId() {}
  setLoginItemSettings() {}
  requestSingleInstanceLock = async () => true
  whenReady = async () => {}
  quit() {
    const event = cancellableEvent()
    this.emit("before-quit", event)
    if (!event.defaultPrevented) this.emit("will-quit")
  }
  exit(code = 0): never {
    throw new Error(`The application would end here, with code ${code}.`)
  }
}

export const app = new FakeApp()

class FakeWebContents extends EventEmitter<EventsOf<WebContents>> implements WebContents {
  readonly sent: { channel: string; args: unknown[] }[] = []
  openWindow: (details: { url: string }) => unknown = () => undefined
  #zoomLevel = 0

  send(channel: string, ...args: unknown[]) {
    this.sent.push({ channel, args })
  }
  sendWhenHeard = this.send
  openDevTools() {}
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }) {
    this.openWindow = handler
  }
  getZoomLevel = () => this.#zoomLevel
  setZoomLevel(level: number) {
    this.#zoomLevel = level
  }
}

export class BrowserWindow extends EventEmitter<EventsOf<BrowserWindowShape>> implements BrowserWindowShape {
  static #windows: BrowserWindow[] = []
  static getAllWindows = () => [...BrowserWindow.#windows]
  static getFocusedWindow = () => BrowserWindow.#windows.find(window => window.isFocused()) ?? null

  readonly webContents = new FakeWebContents()
  loaded: string | undefined
  #state = { visible: false, focused: false, minimized: false, maximized: false, destroyed: false }

  constructor(_options: object = {}) {
    super()
    BrowserWindow.#windows.push(this)
  }

  async loadFile(path: string) {
    this.loaded = path
  }
  async loadURL(url: string) {
    this.loaded = url
  }
  show() {
    Object.assign(this.#state, { visible: true, minimized: false })
    this.emit("show")
    this.focus()
  }
  hide() {
    Object.assign(this.#state, { visible: false, focused: false })
    this.emit("hide")
  }
  focus() {
    for (const window of BrowserWindow.#windows) window.#state.focused = window === this
    this.emit("focus")
  }
  restore() {
    this.#state.minimized = false
  }
  minimize() {
    this.#state.minimized = true
  }
  maximize() {
    this.#state.maximized = true
  }
  unmaximize() {
    this.#state.maximized = false
  }
  close() {
    const event = cancellableEvent()
    this.emit("close", event)
    if (!event.defaultPrevented) this.destroy()
  }
  destroy() {
    this.#state = { visible: false, focused: false, minimized: false, maximized: false, destroyed: true }
    BrowserWindow.#windows = BrowserWindow.#windows.filter(window => window !== this)
    this.emit("closed")
  }
  isVisible = () => this.#state.visible
  isMinimized = () => this.#state.minimized
  isMaximized = () => this.#state.maximized
  isDestroyed = () => this.#state.destroyed
  isFocused = () => this.#state.focused
  setWindowButtonPosition() {}
}

type Handler = (event: IpcMainEvent, ...args: never[]) => unknown

class FakeIpcMain implements IpcMain {
  #handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler) {
    if (this.#handlers.has(channel))
      throw new Error(`Attempted to register a second handler for "${channel}"`)
    this.#handlers.set(channel, handler)
  }
  removeHandler(channel: string) {
    this.#handlers.delete(channel)
  }
  /** Calls a handler as the page would. */
  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for "${channel}"`)
    return handler({ sender: new FakeWebContents() }, ...(args as never[]))
  }
}

export const ipcMain = new FakeIpcMain()

const encryptedPrefix = "sealed "

export const safeStorage: SafeStorage = {
  unlock: async () => "open",
  isEncryptionAvailable: () => true,
  encryptString: text => Buffer.from(encryptedPrefix + Buffer.from(text).toString("hex")),
  decryptString(encrypted) {
    const text = encrypted.toString()
    if (!text.startsWith(encryptedPrefix)) throw new Error("This text was not encrypted here.")
    return Buffer.from(text.slice(encryptedPrefix.length), "hex").toString()
  },
}

let applicationMenu: MenuShape | null = null

export const Menu = {
  buildFromTemplate: (template: MenuItemOptions[]): MenuShape => ({ items: template }),
  setApplicationMenu(menu: MenuShape | null) {
    applicationMenu = menu
  },
  getApplicationMenu: () => applicationMenu,
}

export class Tray extends EventEmitter<EventsOf<TrayShape>> implements TrayShape {
  toolTip = ""
  menu: MenuShape | undefined

  setToolTip(text: string) {
    this.toolTip = text
  }
  setContextMenu(menu: MenuShape) {
    this.menu = menu
  }
  destroy() {}
}

/** Dismisses every dialog immediately. A test that wants another response replaces the function. */
export const dialog: Dialog = {
  showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
  showSaveDialog: async () => ({ canceled: true, filePath: "" }),
  showMessageBox: async options => ({ response: options.cancelId ?? 0, checkboxChecked: false }),
  showErrorBox: async () => {},
}

export const shell: DesktopShell = {
  openExternal: async () => {},
  openPath: async () => "",
  showItemInFolder() {},
}

const emptyImage: NativeImage = {
  isEmpty: () => true,
  getSize: () => ({ width: 0, height: 0 }),
  resize: async () => emptyImage,
  toPNG: async () => Buffer.alloc(0),
  toDataURL: async () => "data:image/png;base64,",
  setTemplateImage() {},
}

export const nativeImage = {
  createEmpty: () => emptyImage,
  createFromPath: async () => emptyImage,
  createFromBuffer: async () => emptyImage,
}

export class FakeSession implements Session {
  allows: (request: FileRequest) => boolean = () => false
  setFileFilter(filter: (request: FileRequest) => boolean) {
    this.allows = filter
  }
}

export const session = {
  defaultSession: { setProxy: async (_config: ProxyConfig) => {} },
  fromPartition: () => new FakeSession(),
} satisfies SessionClass

/** The real `fetch`, without a proxy. Looked up at each call, since tests may replace the global one. */
export const net: Net = { fetch: (input, init) => fetch(input, init) }

/** For an application that isn't a release, so it finds no updates. */
export const autoUpdater: AutoUpdater = new ReleaseUpdater(app, "")

/** The real one: it needs no window, and tests need the processes that it starts. */
export { utilityProcess } from "./utility-process/index.ts"
