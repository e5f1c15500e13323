/** The application as a user starts it: in test mode it would neither hide its window nor take a lock. */

import { spawn } from "node:child_process"
import { once } from "node:events"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { chromium } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-life-"))
const userData = join(home, ".config/tessro")
const { NODE_OPTIONS: _, XDG_CONFIG_HOME: __, ...environment } = process.env

function start(variables = {}) {
  const application = spawn(process.execPath, [join(import.meta.dirname, "../main/index.ts")], {
    env: { ...environment, HOME: home, TESSRO_REMOTE_DEBUGGING_PORT: "0", ...variables },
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

let running: ReturnType<typeof start>

async function startAndWait(variables = {}) {
  running = start(variables)
  await expect.poll(() => running.output()).toContain("First paint")
}

const debuggingPort = () => readFileSync(join(userData, "browser/DevToolsActivePort"), "utf8").split("\n")[0]

async function openPage() {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${debuggingPort()}`)
  const pages = browser.contexts()[0]!.pages()
  return { browser, page: pages.find(page => page.url().startsWith("https:"))! }
}

beforeAll(() => {
  mkdirSync(userData, { recursive: true })
  writeFileSync(join(userData, "settings.json"), '{ "gatewayAutoStart": false }')
})

afterEach(async () => {
  running.application.kill("SIGKILL")
  await running.exit
})

afterAll(() => rmSync(home, { recursive: true, force: true, maxRetries: 50 }))

test("the start fails if the browser ends without a window, and logs the browser's error", async () => {
  const browser = join(home, "browser")
  writeFileSync(browser, "#!/bin/sh\necho 'No usable sandbox!' >&2\nexit 1\n", { mode: 0o755 })
  running = start({ TESSRO_BROWSER: browser })
  expect(await running.exit).toEqual([1, null])
  expect(running.output()).toContain("The browser ended before its window was open")
  expect(running.output()).toContain("No usable sandbox!")
  expect(running.output()).not.toContain("Snap")
})

test("closing the window hides it until a second start shows it again, and Ctrl+Q quits", async () => {
  await startAndWait()
  const { page } = await openPage()
  const response = await page.evaluate(() => {
    document.title = "still the same page"
    const { tessro } = window as unknown as { tessro: HostBridge }
    return tessro.hostInvoke({ id: "1", module: "window", action: "close" })
  })
  expect(response).toEqual({ id: "1", ok: true })

  const second = start()
  expect(await second.exit).toEqual([0, null])
  expect(second.output()).toContain("Another instance already holds the single-instance lock")
  await expect.poll(() => running.output()).toContain("redirecting to the existing window")
  expect(await page.title()).toBe("still the same page")

  // Rejects if the page is gone before it has responded.
  page.keyboard.press("Control+q").catch(() => {})
  expect(await running.exit).toEqual([0, null])
  expect(existsSync(join(userData, "tessro.instance.lock"))).toBe(false)
})

test("a start while the previous instance is still quitting opens a window", async () => {
  await startAndWait()
  const browser = Number(readlinkSync(join(userData, "browser/SingletonLock")).split("-").at(-1))
  process.kill(browser, "SIGSTOP")
  running.application.kill("SIGTERM")
  const { exit, output } = running
  await expect.poll(output).toContain("requesting app quit")
  await startAndWait()
  expect(output()).toContain("takes over when this one has ended")
  expect(await exit).toEqual([0, null])
})

test("in test mode, closing the window quits the application", async () => {
  await startAndWait({ TESSRO_E2E: "1" })
  const { browser, page } = await openPage()
  await page.close({ runBeforeUnload: true })
  expect(await running.exit).toEqual([0, null])
  await browser.close()
})

test("killing the application ends its browser", async () => {
  await startAndWait()
  const address = `http://127.0.0.1:${debuggingPort()}/json/version`
  expect((await fetch(address)).ok).toBe(true)
  running.application.kill("SIGKILL")
  await expect.poll(() => fetch(address).catch(() => "gone")).toBe("gone")
})

test("a crashed page reopens automatically, and SIGTERM quits the application", async () => {
  await startAndWait()
  const { browser, page } = await openPage()
  const session = await page.context().newCDPSession(page)
  session.send("Page.crash").catch(() => {})
  await expect.poll(() => running.output()).toContain("crashed and opens again")
  await browser.close()
  const countButtons = async () => {
    const { browser, page } = await openPage()
    const count = await page.locator("button").count()
    await browser.close()
    return count
  }
  await expect.poll(countButtons).toBeGreaterThan(0)
  running.application.kill("SIGTERM")
  expect(await running.exit).toEqual([0, null])
})
