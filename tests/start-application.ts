import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { Page } from "playwright-core"
import { untilPortIsFree } from "../main/gateway/manager/testing/faults-application.ts"
import { connectToWindow, deletePortFile, hasWindow } from "./connect-to-window.ts"

export interface RunningApplication {
  page: Page
  pid: number
  /** The application's own folder, with its settings, its gateway's state and its chats. */
  home: string
  /** Returns the page's console and the application's log, to explain a failed test. */
  log(): string
  /** Ends the application, and keeps its home for another start. */
  end(): Promise<void>
  /** Ends the application and removes its home. */
  quit(): Promise<void>
}

const {
  NODE_OPTIONS: _,
  XDG_CONFIG_HOME: __,
  BRANTLIX_STATE_DIR: ___,
  BRANTLIX_CONFIG_PATH: ____,
  ...environment
} = process.env

/** The application that was started last, for its log: a test file runs one at a time. */
export let newestApplication: RunningApplication | undefined

/** In this mode the gateway starts only when the page or a test asks for it. */
const testMode = { TESSRO_E2E: "1" }

/** Starts the built application. `variables` are added to its environment. */
export async function startApplication(
  home = mkdtempSync(join(tmpdir(), "tessro-application-")),
  variables: Record<string, string> = testMode,
): Promise<RunningApplication> {
  await untilPortIsFree()
  const userData = join(home, ".config/tessro")
  deletePortFile(userData)
  const application = spawn(process.execPath, [join(import.meta.dirname, "../main/index.ts")], {
    env: {
      ...environment,
      TESSRO_E2E_SKIP_SETUP: "1",
      ...variables,
      HOME: home,
      TESSRO_REMOTE_DEBUGGING_PORT: "0",
    },
    stdio: ["ignore", "pipe", "pipe"],
  })
  let log = ""
  const add = (text: unknown) => {
    log += `${text}\n`
  }
  application.stdout.on("data", add)
  application.stderr.on("data", add)

  while (!hasWindow(userData)) {
    if (application.exitCode !== null || application.signalCode !== null)
      throw new Error(`The application has ended:\n${log}`)
    await wait(25)
  }
  const { browser, page } = await connectToWindow(userData)
  page.on("console", message => add(`page: ${message.type()}: ${message.text()}`))
  page.on("pageerror", error => add(`page: ${error.stack}`))

  const end = async () => {
    await browser.close().catch(() => {})
    if (application.exitCode !== null || application.signalCode !== null) return
    const exit = once(application, "exit")
    application.kill("SIGTERM")
    await exit
  }
  newestApplication = {
    page,
    pid: application.pid!,
    home,
    log: () => log,
    end,
    async quit() {
      await end()
      rmSync(home, { recursive: true, force: true, maxRetries: 50 })
    },
  }
  return newestApplication
}
