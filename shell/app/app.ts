import { spawn } from "node:child_process"
import { EventEmitter } from "node:events"
import { homedir } from "node:os"
import { join } from "node:path"
import packageFile from "../../package.json" with { type: "json" }
import { getBrowser, runningBrowser } from "../browser/running.ts"
import { switches } from "../browser/switches.ts"
import { windowClasses } from "../browser/window-classes.ts"
import { cancellableEvent } from "../cancellable-event.ts"
import type { App, AppPath, EventsOf } from "../types.ts"
import { askWindowsToClose, onAllWindowsClosed } from "../window/open-windows.ts"
import { applicationFolder, projectFolder, setUserDataFolder, userDataFolder } from "./folders.ts"
import { leaveInstanceLock, takeInstanceLock } from "./instance-lock.ts"
import { preferredLanguages, systemLocale } from "./languages.ts"
import { installationFolder, release } from "./release.ts"

const notHere = (what: string) => new Error(`${what} is not supported on this platform.`)

class Application extends EventEmitter<EventsOf<App>> implements App {
  readonly isPackaged = release !== undefined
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
  getVersion = () => release?.version ?? packageFile.version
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
    throw notHere("An application user model id")
  }

  setLoginItemSettings(): void {
    throw notHere("A login item")
  }

  requestSingleInstanceLock(): Promise<boolean> {
    return takeInstanceLock(userDataFolder(), () => {
      const event = cancellableEvent()
      this.emit("second-instance", event)
      return !event.defaultPrevented
    })
  }

  /** Starts the browser, which then comes up while the application prepares itself. */
  async whenReady(): Promise<void> {
    // From now on the application ends when it quits, not when it has nothing to do: its window may be closed.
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
 * Node ends when every file has answered, and one on a network drive that is gone never does. What is still read or
 * written counts up, and may go on.
 */
function end(code?: number): never {
  if (process.getActiveResourcesInfo().some(name => name.startsWith("FSReq"))) {
    const { pid } = process
    const count = `cat /proc/${pid}/io`
    const kill = `while last=$(${count}) && sleep 2; do [ "$last" = "$(${count})" ] && kill -KILL ${pid} && exit; done`
    spawn("sh", ["-c", kill], { detached: true, stdio: "ignore" }).unref()
    leaveInstanceLock()
  }
  process.exit(code)
}

/** What the user starts; without a release that is Node with a script. */
const executable = () => (release ? join(installationFolder, "tessro") : process.execPath)

async function endBrowser(): Promise<void> {
  const browser = await runningBrowser()?.catch(() => undefined)
  await browser?.close()
}

export const app: App = new Application()
