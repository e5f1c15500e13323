import { spawn } from "node:child_process"
import { EventEmitter } from "node:events"
import { homedir } from "node:os"
import { join } from "node:path"
import packageFile from "../../package.json" with { type: "json" }
import { getBrowser, runningBrowser } from "../browser/running-browser.ts"
import { switches } from "../browser/switches.ts"
import { windowClasses } from "../browser/window-classes.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import type { App, AppPath, EventsOf } from "../types.ts"
import { askWindowsToClose, onAllWindowsClosed } from "../window/application-windows.ts"
import { applicationFolder, projectFolder, setUserDataFolder, userDataFolder } from "./folders.ts"
import { releaseInstanceLock, takeInstanceLock } from "./instance-lock.ts"
import { preferredLanguages, systemLocale } from "./languages.ts"
import { currentRelease, installationFolder } from "./release.ts"

const notSupported = (what: string) => new Error(`${what} is not supported on this platform.`)

class Application extends EventEmitter<EventsOf<App>> implements App {
  readonly isPackaged = currentRelease !== undefined
  readonly commandLine = {
    appendSwitch: (name: string, value?: string) => void switches.set(name, value),
  }
  #quitting = false

  constructor() {
    super()
    onAllWindowsClosed(() => this.emit("window-all-closed"))
  }

  getAppPath = applicationFolder
  getName = () => packageFile.productName
  getVersion = () => currentRelease?.version ?? packageFile.version
  getLocale = systemLocale
  getPreferredSystemLanguages = () => preferredLanguages(process.env, systemLocale())
  getResourcesPath = () => projectFolder
  getWindowClasses = () => windowClasses()

  getPath(name: AppPath): string {
    return { userData: userDataFolder, home: homedir, exe: executable }[name]()
  }

  setPath(_name: "userData", path: string): void {
    setUserDataFolder(path)
  }

  disableHardwareAcceleration(): void {
    switches.set("disable-gpu", undefined)
  }

  setAppUserModelId(): void {
    throw notSupported("An application user model id")
  }

  setLoginItemSettings(): void {
    throw notSupported("A login item")
  }

  requestSingleInstanceLock(): Promise<boolean> {
    return takeInstanceLock(userDataFolder(), () => {
      const event = cancellableEvent()
      this.emit("second-instance", event)
      return !event.defaultPrevented
    })
  }

  /** Starts the browser without waiting until it is ready: it comes up while the application initialises. */
  async whenReady(): Promise<void> {
    // Keeps the process alive until the application quits. Its window can be closed, and nothing else be left to do.
    setInterval(() => {}, 2 ** 30)
    await getBrowser()
  }

  quit(): void {
    if (this.#quitting) return
    const event = cancellableEvent()
    this.emit("before-quit", event)
    if (event.defaultPrevented || !askWindowsToClose()) return
    this.#quitting = true
    this.emit("will-quit")
    endBrowser().finally(() => end())
  }

  exit(code = 0): never {
    return end(code)
  }
}

/**
 * Ends this process. Node exits only when all file operations have ended, and one on an unreachable network drive never
 * does. So a separate process kills this one once its I/O counters stand still: what is still being written may
 * complete.
 */
function end(code?: number): never {
  if (process.getActiveResourcesInfo().some(name => name.startsWith("FSReq"))) {
    const { pid } = process
    const count = `cat /proc/${pid}/io`
    const kill = `while last=$(${count}) && sleep 2; do [ "$last" = "$(${count})" ] && kill -KILL ${pid} && exit; done`
    spawn("sh", ["-c", kill], { detached: true, stdio: "ignore" }).unref()
    releaseInstanceLock()
  }
  // Given as undefined, the code would replace the one that is set.
  process.exit(code ?? process.exitCode)
}

/** The program that the user starts. Without a release, that is Node, which gets a script as its argument. */
const executable = () => (currentRelease ? join(installationFolder, "tessro") : process.execPath)

async function endBrowser(): Promise<void> {
  const browser = await runningBrowser()?.catch(() => undefined)
  await browser?.close()
}

export const app: App = new Application()
