import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type Browser, chromium } from "playwright-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import type { HostBridge } from "../common/bridge.ts"

/** The application as a user starts it: in test mode it would neither hide its window nor take a lock. */

const home = mkdtempSync(join(tmpdir(), "tessro-life-"))
const userData = join(home, ".config/tessro")
const { NODE_OPTIONS: _, XDG_CONFIG_HOME: __, ...environment } = process.env

function start() {
  const application = spawn(process.execPath, [join(import.meta.dirname, "../main/index.ts")], {
    env: { ...environment, HOME: home, TESSRO_REMOTE_DEBUGGING_PORT: "0" },
    stdio: ["ignore", "pipe", "pipe"],
  })
  let output = ""
  for (const stream of [application.stdout, application.stderr]) {
    stream.on("data", text => {
      output += text
    })
  }
  const exit = once(application, "exit")
  return { application, exit, output: () => output }
}

let first: ReturnType<typeof start>
let browser: Browser

beforeAll(async () => {
  mkdirSync(userData, { recursive: true })
  writeFileSync(join(userData, "settings.json"), '{ "gatewayAutoStart": false }')
  first = start()
  await vi.waitFor(() => expect(first.output()).toContain("First paint"), 30_000)
  const port = readFileSync(join(userData, "browser/DevToolsActivePort"), "utf8").split("\n")[0]
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
})

afterAll(async () => {
  first.application.kill("SIGKILL")
  await first.exit
  rmSync(home, { recursive: true, force: true, maxRetries: 50 })
})

test("closed, the window lives on until a second start brings it back; a signal ends everything", async () => {
  const page = browser
    .contexts()[0]!
    .pages()
    .find(page => page.url().startsWith("https:"))!
  const answer = await page.evaluate(() => {
    document.title = "still the same page"
    const { tessro } = window as unknown as { tessro: HostBridge }
    return tessro.hostInvoke({ id: "1", module: "window", action: "close" })
  })
  expect(answer).toEqual({ id: "1", ok: true })

  const second = start()
  expect(await second.exit).toEqual([0, null])
  expect(second.output()).toContain("Another instance already holds the single-instance lock")
  await vi.waitFor(() => expect(first.output()).toContain("redirecting to the existing window"), 10_000)
  expect(await page.title()).toBe("still the same page")

  await browser.close()
  first.application.kill("SIGTERM")
  expect(await first.exit).toEqual([0, null])
  expect(existsSync(join(userData, "tessro.instance.lock"))).toBe(false)
})
