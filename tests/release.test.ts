/** A release as a user has it: unpacked somewhere, on a machine with neither npm nor Node. */

import { spawn, spawnSync } from "node:child_process"
import {
  cpSync,
  createReadStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { Browser, Page } from "playwright-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { publishRelease } from "../scripts/release/publish.ts"
import { findBrowser } from "../shell/browser/find-browser.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { connectToWindow, deletePortFile, hasWindow } from "./connect-to-window.ts"
import { waitForOverlay, waitForOverlayEnd } from "./wait-for-overlay.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro release "))
const home = join(folder, "home")
const userData = join(home, ".config/tessro")
const feed = join(folder, "feed")
const installed = join(folder, "tessro")

const server = createServer((request, response) => {
  createReadStream(join(feed, request.url!))
    .on("error", () => response.writeHead(404).end())
    .pipe(response)
})

let browser: Browser
let page: Page

/** Connects to the window that opens next, whoever started it. */
async function nextWindow(): Promise<void> {
  while (!hasWindow(userData)) await wait(25)
  ;({ browser, page } = await connectToWindow(userData))
}

/** Returns a search path with only the few programs that a release needs. */
function bareTools(): string {
  const tools = join(folder, "tools")
  mkdirSync(tools)
  const places = process.env.PATH!.split(delimiter)
  for (const name of ["sh", "dirname", "readlink", "cat", "rm", "grep", "tar", "gzip"]) {
    const place = places.find(place => existsSync(join(place, name)))!
    symlinkSync(join(place, name), join(tools, name))
  }
  return tools
}

/** Creates a newer version that is about to be tried, and can't start. */
function leaveBrokenUpdate(version: string): void {
  const place = join(installed, "versions", version)
  mkdirSync(join(place, "main"), { recursive: true })
  cpSync(join(installed, "versions/0.2.0/start"), join(place, "start"))
  symlinkSync("../0.2.0/bin", join(place, "bin"))
  writeFileSync(join(place, "main/index.ts"), 'throw new Error("broken")')
  writeFileSync(join(installed, "next"), version)
}

/** Offers a copy of the installed version. What would take most of the time is only linked. */
function offer(version: string): void {
  const draft = join(folder, "draft")
  const place = join(draft, "tessro/versions", version)
  const base = join(installed, "versions/0.2.0")
  const shared = ["node_modules", "bin"]
  const compiled = "build/compile-cache"
  const left = [...shared, compiled].map(path => join(base, path))
  cpSync(base, place, {
    recursive: true,
    verbatimSymlinks: true,
    filter: path => !left.includes(path),
  })
  for (const path of shared) symlinkSync(join(base, path), join(place, path))
  writeFileSync(join(place, "release.json"), JSON.stringify({ version }))
  publishRelease(version, draft, join(feed, "latest"))
  rmSync(draft, { recursive: true })
}

/** Presses the button of an update's toast. */
const press = (name: string) =>
  page.locator("[data-sonner-toast]").getByRole("button", { name }).click({ timeout: 60_000 })

beforeAll(async () => {
  // The best compression would take most of the time.
  vi.stubEnv("GZIP", "--fast")
  const made = spawnSync(
    process.execPath,
    [join(import.meta.dirname, "../scripts/release.ts"), "0.2.0", feed],
    { encoding: "utf8" },
  )
  expect(made.stderr).toBe("")
  const [archive] = readdirSync(join(feed, "latest")).filter(name => name.endsWith(".tar.gz"))
  spawnSync("tar", ["-xzf", join(feed, "latest", archive!), "-C", folder])
  leaveBrokenUpdate("0.3.0")
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))

  const { port } = server.address() as AddressInfo
  spawn(join(installed, "tessro"), {
    detached: true,
    stdio: "ignore",
    env: {
      HOME: home,
      PATH: bareTools(),
      TESSRO_BROWSER: findBrowser(),
      TESSRO_E2E_SKIP_SETUP: "1",
      TESSRO_REMOTE_DEBUGGING_PORT: "0",
      TESSRO_UPDATE_FEED_BASE_URL: `http://127.0.0.1:${port}`,
    },
  })
  await nextWindow()
}, 180_000)

afterAll(async () => {
  server.close()
  await browser?.close().catch(() => {})
})

/** Returns the target of the terminal's command, which belongs to one version. */
const command = () => readlinkSync(join(home, ".local/bin/brantlix"))

test("the previous version starts again when an update can't start", async () => {
  const message = await waitForOverlay(page)
  await message.getByText("Tessro 0.3.0 could not start. Tessro 0.2.0 is running again.").waitFor()
  await message.getByRole("button", { name: "OK" }).click()
  await waitForOverlayEnd(page)
  expect(existsSync(join(installed, "next"))).toBe(false)
})

test("an unpacked release can chat, and installs its terminal command", async () => {
  await ask(page, "Good morning")
  await expect.poll(() => lastReply(page), { timeout: 60_000 }).not.toBe("")
  await expect.poll(command).toBe(join(installed, "versions/0.2.0/cli/brantlix"))
  expect(spawnSync(command(), ["--version"], { encoding: "utf8" })).toMatchObject({ status: 0, stderr: "" })
})

test("an update is offered, downloaded and installed, and keeps chats and drafts", async () => {
  offer("0.4.0")
  await callHost(page, "updates", "check")
  await page.getByTestId("chat-composer-input").fill("not sent yet")
  await press("Download Update")
  deletePortFile(userData)
  await press("Install & Restart")
  await nextWindow()
  expect(await callHost(page, "updates", "version")).toBe("0.4.0")
  await expect.poll(() => readFileSync(join(installed, "current"), "utf8")).toBe("0.4.0\n")
  await expect.poll(() => readdirSync(join(installed, "versions"))).toEqual(["0.2.0", "0.4.0"])
  await expect.poll(() => page.getByTestId("chat-composer-input").inputValue()).toBe("not sent yet")
  await expect.poll(() => page.getByTestId("sidebar").innerText()).toContain("Good morning")
  await expect.poll(command).toContain("/0.4.0/")
}, 180_000)
