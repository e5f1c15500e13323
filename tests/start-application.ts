import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { chromium, type Page } from "playwright-core"
import { assertPortFree } from "../main/gateway/manager/faults-application.ts"

export interface RunningApplication {
  page: Page
  /** A folder of its own, with its settings, its gateway's state and its chats. */
  home: string
  /** What the page's console and the application's log say, to explain a test that failed. */
  log(): string
  quit(): Promise<void>
}

const { NODE_OPTIONS: _, BRANTLIX_STATE_DIR: __, BRANTLIX_CONFIG_PATH: ___, ...environment } = process.env

/** Starts the built application. Its gateway starts when the page or a test asks for it. `quit` removes the home. */
export async function startApplication(
  home = mkdtempSync(join(tmpdir(), "tessro-application-")),
): Promise<RunningApplication> {
  await assertPortFree()
  const userData = join(home, "data")
  const portFile = join(userData, "browser/DevToolsActivePort")
  const application = spawn(process.execPath, [join(import.meta.dirname, "../main/index.ts")], {
    env: {
      ...environment,
      HOME: home,
      TESSRO_E2E: "1",
      TESSRO_USER_DATA_DIR: userData,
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

  const port = () => (existsSync(portFile) ? readFileSync(portFile, "utf8").split("\n")[0] : "")
  while (!port()) {
    if (application.exitCode !== null) throw new Error(`The application has ended:\n${log}`)
    await wait(25)
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`)
  const findPage = () =>
    browser
      .contexts()[0]!
      .pages()
      .find(page => page.url().startsWith("https:"))
  while (!findPage()) await wait(25)
  const page = findPage()!
  page.on("console", message => add(`page: ${message.type()}: ${message.text()}`))
  page.on("pageerror", error => add(`page: ${error.stack}`))

  return {
    page,
    home,
    log: () => log,
    async quit() {
      await browser.close().catch(() => {})
      if (application.exitCode === null) {
        const exit = once(application, "exit")
        application.kill("SIGTERM")
        await exit
      }
      rmSync(home, { recursive: true, force: true, maxRetries: 50 })
    },
  }
}
