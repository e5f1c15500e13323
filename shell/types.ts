/** The interface of the desktop shell. `index.ts` exports the real one, `fake-shell.ts` one for unit tests. */

import type { EventEmitter } from "node:events"
import type { Readable } from "node:stream"
import type { MessageBoxOptions, OpenDialogOptions } from "../common/host/dialog.ts"
import type { UpdateInfo, UpdateProgress } from "../common/update-status.ts"

export type EventsOf<T> = T extends EventEmitter<infer E> ? E : never

export type AppPath = "userData" | "home" | "exe"

interface AppEvents {
  /** Emitted on macOS only, which this shell doesn't support yet. */
  activate: []
  "window-all-closed": []
  /** Another instance was started. It exits, or with `preventDefault` waits until this one has ended and takes over. */
  "second-instance": [event: CancellableEvent]
  /** Emitted at each `quit()`; `preventDefault` cancels it. */
  "before-quit": [event: CancellableEvent]
  /** Emitted once, when nothing has cancelled a quit. */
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
  /**
   * Returns the folder with `resources/`: icons, context files and skills. In a release, also with `bin/`, `cli/` and
   * `brantlix/`.
   */
  getResourcesPath(): string
  readonly commandLine: { appendSwitch(name: string, value?: string): void }
  disableHardwareAcceleration(): void
  /**
   * Returns the two window classes by which a Linux desktop recognises the application: some of its windows have one,
   * some the other.
   */
  getWindowClasses(): [string, string]
  setAppUserModelId(id: string): void
  setLoginItemSettings(settings: { openAtLogin: boolean; openAsHidden?: boolean }): void
  requestSingleInstanceLock(): Promise<boolean>
  whenReady(): Promise<void>
  quit(): void
  exit(code?: number): never
}

export interface IpcMainEvent {
  readonly sender: WebContents
}

export interface IpcMain {
  handle(channel: string, handler: (event: IpcMainEvent, ...args: never[]) => unknown): void
  removeHandler(channel: string): void
}

/**
 * The state of the desktop's key ring: "closed" if the user leaves it locked, "unanswered" if nobody answered its
 * prompt, "missing" if there is no usable one.
 */
export type KeyRingState = "open" | "closed" | "unanswered" | "missing"

export interface SafeStorage {
  /**
   * Waits for the desktop's key ring, which may ask the user to unlock it. All other methods throw before this has
   * resolved. The next call asks again after "closed" and "missing", but not after "unanswered".
   */
  unlock(): Promise<KeyRingState>
  isEncryptionAvailable(): boolean
  encryptString(text: string): Buffer
  decryptString(encrypted: Buffer): string
}

/** A shortcut, or Alt alone. Keys that only type text aren't reported to the main process. */
export interface KeyInput {
  type: "keyDown" | "keyUp"
  key: string
  code: string
  control: boolean
  meta: boolean
  alt: boolean
  shift: boolean
}

interface WebContentsEvents {
  /** Emitted before the page gets the key; `preventDefault` withholds it from the page. */
  "before-input-event": [event: CancellableEvent, input: KeyInput]
  "did-finish-load": []
  /**
   * An element `tessro-guest` with these attributes was inserted into the page. It stays empty without a listener, and
   * after `preventDefault`.
   */
  "will-attach-webview": [event: CancellableEvent, attributes: Record<string, string>]
  /** Emitted right after `will-attach-webview`: no other event comes in between. */
  "did-attach-webview": [guest: GuestContents]
}

export interface WebContents extends EventEmitter<WebContentsEvents> {
  /** Sends events in order. Drops them without an error if the page is gone. */
  send(channel: string, ...args: unknown[]): void
  /** Like `send`, but the event doesn't get lost while the page loads: it is queued until the page listens. */
  sendWhenHeard(channel: string, ...args: unknown[]): void
  openDevTools(): void
  /**
   * Sets the handler for URLs that would open in a new window or replace the page. Neither ever happens: no window
   * opens, and the page never leaves its own origin.
   */
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void
  getZoomLevel(): number
  setZoomLevel(level: number): void
}

interface GuestContentsEvents {
  /** The page wants to navigate on its own. It can only reach files, and `preventDefault` stops that, too. */
  "will-navigate": [event: CancellableEvent, url: string]
  /** Like `will-navigate`, for a frame inside the page that has already shown a document. */
  "will-frame-navigate": [event: CancellableEvent, url: string]
  "did-start-navigation": [url: string]
  "did-navigate": [url: string]
  /** The same document has another URL, for example another fragment. */
  "did-navigate-in-page": [url: string]
  "did-finish-load": []
  destroyed: []
}

/** An untrusted page. It can load files that its session's filter allows, and nothing else. */
export interface GuestContents extends EventEmitter<GuestContentsEvents> {
  readonly session: Session
  getType(): "webview"
  /** Returns a "file:" URL, or initially "about:blank". */
  getURL(): string
  /**
   * Resolves when the page is loaded. Rejects with "ERR_ABORTED" (-3) if the load is interrupted, as by another one or
   * `stop`.
   */
  loadURL(url: string): Promise<void>
  stop(): void
  isDestroyed(): boolean
  insertCSS(css: string): Promise<void>
  /** Sets the handler for URLs that would open in a new window. None opens. */
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void
}

/** An untrusted page's request for a file. */
export interface FileRequest {
  /** A "file:" URL. */
  url: string
  /** The real path of the file that was opened there. */
  path: string
  resourceType: "mainFrame" | "subFrame" | "other"
  /** The real path of the page that requests the file, or that is requested itself. */
  page: string
  /** Whether the request comes from an element `tessro-guest`, not from a plain frame of the page. */
  isGuest: boolean
}

/** What all untrusted pages of a partition share. */
export interface Session {
  /** Without a filter, all requests are refused. */
  setFileFilter(filter: (request: FileRequest) => boolean): void
}

export interface ProxyConfig {
  mode: "direct" | "fixed_servers"
  /** "http=URL;https=URL;URL", each of them optional. The last is for the protocols that the others leave out. */
  proxyRules?: string
  /** Hosts that are contacted without the proxy, separated by commas or semicolons. */
  proxyBypassRules?: string
}

/** What the window's own page and the main process share. */
export interface DefaultSession {
  /** Applies to all further requests, and to the page at the next start until this is called again. */
  setProxy(config: ProxyConfig): Promise<void>
}

export interface SessionClass {
  readonly defaultSession: DefaultSession
  fromPartition(name: string): Session
}

/** HTTP requests of the main process. */
export interface Net {
  /** Uses the default session's proxy, except for this machine's own addresses. */
  fetch: typeof fetch
}

/**
 * This shell reads the sizes, `show`, `frameDocuments` and `preload`. The other options are for Windows and macOS, or
 * describe what always holds here.
 */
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
  /** Files by URL, for frames on other origins: third-party scripts run there without access to the page. */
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

/** Stays the same object when it is hidden and shown. `closed` is emitted once, when it is gone for good. */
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
  /** `language` also applies to the shell's own texts, such as those of its dialogs. */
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
  /** Shows a desktop notification, for when no window can be opened. */
  showErrorBox(title: string, content: string): Promise<void>
}

/** Opens files and URLs with the desktop's programs. */
export interface DesktopShell {
  /** Rejects if no program can open the URL. */
  openExternal(url: string): Promise<void>
  /** Resolves with "" or an error message. */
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
  /** Replaces the application's environment instead of extending it. */
  env?: NodeJS.ProcessEnv
  /** The runtime that runs the script. By default, that of the application. */
  execPath?: string
  /** The output is always piped. */
  stdio?: "pipe"
  /** The name that Windows and macOS show for the process. Linux shows its command, so this shell doesn't read it. */
  serviceName?: string
}

export interface UtilityProcessClass {
  fork(entry: string, args?: string[], options?: UtilityProcessOptions): UtilityProcess
}

/** Updates a release. Does nothing automatically, and nothing at all for an application that isn't a release. */
export interface AutoUpdater {
  /** Sets the URL of a folder on a web server, with "/" at its end. */
  setFeedURL(url: string): void
  /** Returns the newest version there, even if it isn't newer, or null if the application isn't a release. */
  checkForUpdates(): Promise<UpdateInfo | null>
  /** Installs the version that the last check found, beside the running one. A second call joins the first. */
  downloadUpdate(report: (progress: UpdateProgress) => void): Promise<void>
  /** Quits, and starts the downloaded version once the application has ended. */
  quitAndInstall(): void
  /** To be called when the running version works: makes it the one that starts from now on. */
  confirmVersion(): Promise<void>
  /** Returns the version that failed to start, if this one had to come back (a rollback). Returns it only once. */
  takeFailedVersion(): string | undefined
  /** Aborts a download, which would otherwise outlive the application. */
  stop(): Promise<void>
}

export interface NativeImage {
  isEmpty(): boolean
  getSize(): { width: number; height: number }
  /** Scales to the given width or height, and keeps the ratio. */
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
