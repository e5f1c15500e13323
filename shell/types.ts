import type { EventEmitter } from "node:events"
import type { Readable } from "node:stream"
import type { MessageBoxOptions, OpenDialogOptions } from "../common/host/dialog.ts"
import type { UpdateInfo, UpdateProgress } from "../common/update-status.ts"

/** What the desktop shell offers to the application. `index.ts` has the real one, `fake-shell.ts` one for tests. */

export type EventsOf<T> = T extends EventEmitter<infer E> ? E : never

export type AppPath = "userData" | "home" | "exe"

interface AppEvents {
  activate: []
  "window-all-closed": []
  /** The other start ends at once. With `preventDefault` it waits until this application has ended, and goes on. */
  "second-instance": [event: CancellableEvent]
  /** Fires at every `quit()`; `preventDefault` holds that quit back. */
  "before-quit": [event: CancellableEvent]
  /** Fires once, when a quit was let through. */
  "will-quit": []
}

export interface CancellableEvent {
  readonly defaultPrevented: boolean
  preventDefault(): void
}

export interface App extends EventEmitter<AppEvents> {
  readonly isPackaged: boolean
  getAppPath(): string
  getName(): string
  getVersion(): string
  getLocale?(): string
  getPreferredSystemLanguages?(): string[]
  getPath(name: AppPath): string
  setPath(name: "userData", path: string): void
  /** Holds `bin/`, `cli/`, `brantlix/`, and in its folder `resources/` icons, context files and skills. */
  getResourcesPath(): string
  readonly commandLine: { appendSwitch(name: string, value?: string): void }
  disableHardwareAcceleration(): void
  /** By which a Linux desktop knows the windows: some by the one name, some by the other. */
  getWindowClasses(): [string, string]
  setAppUserModelId(id: string): void
  setLoginItemSettings(settings: { openAtLogin: boolean; openAsHidden?: boolean }): void
  requestSingleInstanceLock(): Promise<boolean>
  whenReady(): Promise<void>
  quit(): void
  exit(code?: number): never
}

export interface IpcMainEvent {
  /** The page that asks. */
  readonly sender: WebContents
}

export interface IpcMain {
  handle(channel: string, handler: (event: IpcMainEvent, ...args: never[]) => unknown): void
  removeHandler(channel: string): void
}

/**
 * The desktop's key ring: "closed" when the user doesn't open it, "unanswered" when nobody did anything about its
 * question, "missing" where there is none.
 */
export type KeyRingState = "open" | "closed" | "unanswered" | "missing"

export interface SafeStorage {
  /**
   * Settles once the desktop's key ring has answered, which may ask the user to open it. It asks again when the last
   * answer was no, but never after a question that nobody answered. Nothing else here asks, so nothing else works
   * before.
   */
  unlock(): Promise<KeyRingState>
  isEncryptionAvailable(): boolean
  encryptString(text: string): Buffer
  decryptString(sealed: Buffer): string
}

/** A key combination or a function key; what only writes text doesn't leave the page. */
export interface InputEvent {
  type: "keyDown" | "keyUp"
  key: string
  code: string
  control: boolean
  meta: boolean
  alt: boolean
  shift: boolean
}

interface WebContentsEvents {
  /** Before the page gets the key; `preventDefault` keeps it from the page. */
  "before-input-event": [event: CancellableEvent, input: InputEvent]
  "did-finish-load": []
  /** An element "tessro-guest" has come into the page, with these attributes. It stays empty unless somebody listens. */
  "will-attach-webview": [event: CancellableEvent, attributes: Record<string, string>]
  /** Right after it was let in: nothing can come between. */
  "did-attach-webview": [guest: GuestContents]
}

export interface WebContents extends EventEmitter<WebContentsEvents> {
  /** In order; dropped, never thrown, when the page is gone. */
  send(channel: string, ...args: unknown[]): void
  /** The same for what must not get lost while the page loads: it waits until the page listens on the channel. */
  sendWhenHeard(channel: string, ...args: unknown[]): void
  openDevTools(): void
  /**
   * Told of each address that asks for a window of its own, or for the page's place: the page never leaves its
   * own origin, and no window opens.
   */
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void
  getZoomLevel(): number
  setZoomLevel(level: number): void
}

interface GuestContentsEvents {
  /** The page there wants to go elsewhere by itself. Only to a file can it be let. */
  "will-navigate": [event: CancellableEvent, url: string]
  /** The same for a frame within it that has shown something already. */
  "will-frame-navigate": [event: CancellableEvent, url: string]
  "did-start-navigation": [url: string]
  "did-navigate": [url: string]
  /** The same document at another fragment. */
  "did-navigate-in-page": [url: string]
  "did-finish-load": []
  destroyed: []
}

/** A page that is not to be trusted. It gets files that its session lets through, and nothing else. */
export interface GuestContents extends EventEmitter<GuestContentsEvents> {
  readonly session: Session
  getType(): "webview"
  /** A "file:" address, or "about:blank" at first. */
  getURL(): string
  /** Resolves when the page is loaded. One that another load has overtaken rejects with "ERR_ABORTED", -3. */
  loadURL(url: string): Promise<void>
  stop(): void
  isDestroyed(): boolean
  insertCSS(css: string): Promise<void>
  /** Told of each address that wants a window of its own; none opens. */
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void
}

/** A file that an untrusted page asks for. */
export interface FileRequest {
  /** Its "file:" address. */
  url: string
  /** The real path of what was opened there. */
  path: string
  resourceType: "mainFrame" | "subFrame" | "other"
  /** The real path of the page that asks, or that is asked for. */
  page: string
  /** Whether the element "tessro-guest" asks, not a plain frame of the page. */
  isGuest: boolean
}

/** What the untrusted pages of one partition share. */
export interface Session {
  /** Without a filter no request is answered. */
  setFileFilter(filter: (request: FileRequest) => boolean): void
}

export interface ProxyConfig {
  mode: "direct" | "fixed_servers"
  /** "http=ADDRESS;https=ADDRESS;ADDRESS", any of them may be missing. The last is for what the others leave. */
  proxyRules?: string
  /** Hosts that are asked directly, with commas or semicolons between them. */
  proxyBypassRules?: string
}

/** What the window's own page and the main process have in common. */
export interface DefaultSession {
  /** Holds for every request from now on, and for the page at the next start until this is called again. */
  setProxy(config: ProxyConfig): Promise<void>
}

export interface SessionClass {
  readonly defaultSession: DefaultSession
  fromPartition(name: string): Session
}

/** Requests of the main process. */
export interface Net {
  /** Sends through the proxy of the default session, but never to this machine's own addresses. */
  fetch: typeof fetch
}

export interface BrowserWindowOptions {
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  title?: string
  icon?: NativeImage
  show?: boolean
  frame?: boolean
  titleBarStyle?: "default" | "hidden" | "hiddenInset"
  trafficLightPosition?: { x: number; y: number }
  /** Files by address, for frames on origins of their own: scripts of others run there without reaching the page. */
  frameDocuments?: Record<string, string>
  webPreferences?: {
    preload: string
    contextIsolation?: boolean
    nodeIntegration?: boolean
    sandbox?: boolean
    webviewTag?: boolean
  }
}

interface BrowserWindowEvents {
  "ready-to-show": []
  close: [event: CancellableEvent]
  closed: []
  show: []
  hide: []
  focus: []
  blur: []
}

/** One object through all hiding and showing; `closed` comes once, when it is gone for good. */
export interface BrowserWindow extends EventEmitter<BrowserWindowEvents> {
  readonly webContents: WebContents
  loadFile(path: string, options?: { query?: Record<string, string> }): Promise<void>
  loadURL(url: string): Promise<void>
  show(): void
  hide(): void
  focus(): void
  restore(): void
  minimize(): void
  maximize(): void
  unmaximize(): void
  close(): void
  isVisible(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isDestroyed(): boolean
  isFocused(): boolean
  setWindowButtonPosition(position: { x: number; y: number }): void
}

export type MenuRole =
  | "about"
  | "services"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "close"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "delete"
  | "selectAll"
  | "reload"
  | "forceReload"
  | "toggleDevTools"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "togglefullscreen"
  | "minimize"
  | "zoom"
  | "front"
  | "window"
  | "help"

export interface MenuItemOptions {
  id?: string
  label?: string
  type?: "normal" | "separator" | "submenu" | "checkbox" | "radio"
  role?: MenuRole
  accelerator?: string
  enabled?: boolean
  checked?: boolean
  submenu?: MenuItemOptions[]
  click?: () => void
}

export interface Menu {
  readonly items: MenuItemOptions[]
}

export interface MenuClass {
  buildFromTemplate(template: MenuItemOptions[]): Menu
  /** What the shell itself says, as in its dialogs, follows the menu's language. */
  setApplicationMenu(menu: Menu | null, language?: string): void
  getApplicationMenu(): Menu | null
}

interface TrayEvents {
  click: []
  "double-click": []
}

export interface Tray extends EventEmitter<TrayEvents> {
  setToolTip(text: string): void
  setContextMenu(menu: Menu): void
  destroy(): void
}

export interface Dialog {
  showOpenDialog(options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(
    options: Pick<OpenDialogOptions, "title" | "defaultPath" | "filters">,
  ): Promise<{ canceled: boolean; filePath: string }>
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number; checkboxChecked: boolean }>
  /** For when no window can be opened: the desktop itself shows it. */
  showErrorBox(title: string, content: string): Promise<void>
}

/** Opening things with the programs of the desktop. */
export interface DesktopShell {
  /** Rejects when nothing could open the address. */
  openExternal(url: string): Promise<void>
  /** Answers "" or what went wrong. */
  openPath(path: string): Promise<string>
  showItemInFolder(path: string): void
}

export interface UtilityProcessEvents {
  spawn: []
  message: [message: unknown]
  error: [error: Error]
  exit: [code: number, signal: NodeJS.Signals | null]
}

export interface UtilityProcess extends EventEmitter<UtilityProcessEvents> {
  readonly pid: number | undefined
  readonly stdout: Readable | null
  readonly stderr: Readable | null
  postMessage(message: unknown): void
  kill(): boolean
}

export interface UtilityProcessOptions {
  cwd?: string
  /** Replaces the environment, it is not merged. */
  env?: NodeJS.ProcessEnv
  /** The runtime that runs the script; the application's own when absent. */
  execPath?: string
  stdio?: "pipe"
  serviceName?: string
}

export interface UtilityProcessClass {
  fork(entry: string, args?: string[], options?: UtilityProcessOptions): UtilityProcess
}

/** Renews a release. Nothing happens by itself, and what isn't a release stays as it is. */
export interface AutoUpdater {
  /** A folder on a web server, with "/" at its end. */
  setFeedURL(url: string): void
  /** Answers the newest version there, whatever it is; null when this is no release. */
  checkForUpdates(): Promise<UpdateInfo | null>
  /** Puts the version that the last check found beside this one. A second call joins the first. */
  downloadUpdate(report: (progress: UpdateProgress) => void): Promise<void>
  /** Starts the downloaded version when this one has ended. */
  quitAndInstall(): void
  /** The running version works: from now on it is the one that starts. */
  confirmVersion(): Promise<void>
  /** The version that could not start, so that this one had to come back. Answered once. */
  takeFailedVersion(): string | undefined
  /** Ends a download, which would otherwise outlive the application. */
  stop(): Promise<void>
}

export interface NativeImage {
  isEmpty(): boolean
  getSize(): { width: number; height: number }
  /** By width or by height; the ratio is kept. */
  resize(size: { width?: number; height?: number }): Promise<NativeImage>
  toPNG(): Promise<Buffer>
  toDataURL(): Promise<string>
  setTemplateImage(isTemplate: boolean): void
}

export interface NativeImageClass {
  createEmpty(): NativeImage
  createFromPath(path: string): Promise<NativeImage>
  createFromBuffer(bytes: Buffer): Promise<NativeImage>
}

/** For the bridge script, which runs in the page before the page's own scripts. */
export interface IpcRenderer {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  on(channel: string, listener: (event: unknown, ...args: unknown[]) => void): void
  once(channel: string, listener: (event: unknown, ...args: unknown[]) => void): void
  removeListener(channel: string, listener: (...args: never[]) => void): void
  removeAllListeners(channel: string): void
}

export interface PreloadShell {
  ipcRenderer: IpcRenderer
  contextBridge: { exposeInMainWorld(name: string, api: object): void }
  webUtils: { getPathForFile(file: unknown): string }
  platform: string
  env: Record<string, string | undefined>
}
