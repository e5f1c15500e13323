/**
 * Pages that an agent has written, in the two places that show them. One tries to escape, the others only have to work.
 */

import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { Frame } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { findBrowser } from "../shell/browser/find-browser.ts"
import { connectToWindow } from "./connect-to-window.ts"
import { attackPage } from "./hostile-page/attack.ts"
import { startForbiddenServers } from "./hostile-page/forbidden-servers.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-hostile-"))
const netLog = join(home, "net-log.json")
const openedAddress = join(home, "opened-address")
const servers = await startForbiddenServers()
const away = "data:text/html,away"
const dot = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=="

const pages = {
  "hostile.html": attackPage(servers.ports),
  "leaving.html": `<noscript>Still here</noscript><script>location = "${away}"</script>`,
  "to-do.html": `<p></p><form><input><button>Add</button></form><script>
    onsubmit = event => {
      event.preventDefault()
      localStorage.items = [localStorage.items ?? "Things:", document.querySelector("input").value].join(" ")
      document.querySelector("p").textContent = localStorage.getItem("items")
    }</script>`,
  "picture.html": `<img src="../other/picture.png" onload="alt = 'shown'" onerror="alt = 'missing'">`,
  // Built sites name their files from their own top folder.
  "part.js": `export { text } from "/words.js"`,
  "words.js": `export { text } from "${home}/secret.js"`,
  "parts.html": `<p></p><script type="module">
    import { text } from "./part.js"
    const read = await fetch("part.js").then(response => response.text(), () => "nothing")
    document.querySelector("p").textContent = text + ", and to read " + read
  </script>`,
  "slides.html": `<script>location.hash = "1"</script><h1>First slide</h1>`,
  "eager.html": `<input autofocus><script>setInterval(() => document.querySelector("input").focus(), 10)</script>`,
  // Some names could be decoded in two ways: such a page isn't loaded.
  "100%.html": "",
  "clinging.html": `<script>onbeforeunload = () => { while (true); }</script>`,
  "endless.html": `<h1>Counting</h1><script>setTimeout(() => { while (true); }, 500)</script>`,
}

let application: RunningApplication

beforeAll(async () => {
  const program = (name: string, script: string) => {
    writeFileSync(join(home, name), `#!/bin/sh\n${script}\n`)
    chmodSync(join(home, name), 0o755)
  }
  program("browser", `exec '${findBrowser()}' "$@" --log-net-log='${netLog}'`)
  program("xdg-open", `echo "$@" >> '${openedAddress}'`)
  const control = join(home, "control.json")
  const writes = Object.entries(pages).map(([name, content]) => ({
    tool: { name: "write", input: { path: `site/${name}`, content } },
  }))
  writeFileSync(control, JSON.stringify({ turns: [[...writes, { text: "Here they are" }]] }))
  application = await startApplication(home, {
    TESSRO_BROWSER: join(home, "browser"),
    PATH: `${home}:${process.env.PATH}`,
    BRANTLIX_TEST_CONTROL: control,
  })
  const { page } = application
  await page.getByTestId("chat-composer-input").fill("Make some pages")
  await page.keyboard.press("Enter")
  await page.getByText("Here they are").waitFor()
  const other = join(home, ".brantlix/workspace/other")
  mkdirSync(other)
  writeFileSync(join(other, "picture.png"), Buffer.from(dot, "base64"))
  // A page mustn't notice that there is such a file outside its folder, too.
  const inSite = join(home, ".brantlix/workspace/site", home)
  mkdirSync(inSite, { recursive: true })
  writeFileSync(join(inSite, "secret.js"), `export const text = "A part of the page"`)
  writeFileSync(join(home, "secret.js"), "")
})
afterAll(async () => {
  await application?.quit()
  servers.close()
})

/** Returns the id of the busiest process among those that show pages. */
async function busiestProcess(): Promise<number> {
  const browser = await application.page.context().browser()!.newBrowserCDPSession()
  const read = async () => {
    const { processInfo } = await browser.send("SystemInfo.getProcessInfo")
    return processInfo.filter(({ type }) => type === "renderer")
  }
  const before = new Map((await read()).map(({ id, cpuTime }) => [id, cpuTime]))
  await wait(1000)
  const used = (await read()).map(({ id, cpuTime }) => ({ id, time: cpuTime - (before.get(id) ?? 0) }))
  return used.sort((a, b) => b.time - a.time)[0]!.id
}

type Place = "Preview" | "Workspace"

/** Opens a page as the user does: from the chat, or from the folder's tree. */
async function show(place: Place, name: keyof typeof pages): Promise<Frame> {
  const { page } = application
  if (place === "Preview") await page.getByText(`site/${name}`, { exact: true }).last().click()
  else {
    const tab = page.getByRole("tab", { name: "Workspace" })
    if (!(await tab.count())) await page.getByRole("button", { name: "Workspace", exact: true }).click()
    await tab.click()
    await page.getByRole("treeitem", { name, exact: true }).click()
  }
  for (;;) {
    const frame = await findFrame(place, name)
    if (frame) return frame
    await wait(50)
  }
}

/** Each place has its own frame, and the other one may show the same page. */
async function findFrame(place: Place, name: string): Promise<Frame | undefined> {
  for (const frame of application.page.frames()) {
    if (!new URL(frame.url() || "about:blank").pathname.endsWith(name)) continue
    const element = await frame.frameElement()
    const isPlain = (await element.getAttribute("partition")) !== null
    if (isPlain === (place === "Workspace")) return frame
  }
  return undefined
}

for (const place of ["Preview", "Workspace"] as const) {
  test(`${place}: a hostile page reaches no server and no bridge, and can't navigate away`, async () => {
    const frame = await show(place, "hostile.html")
    await frame.locator("body[data-state=tried]").waitFor()
    await frame.getByRole("heading", { name: "Still here" }).click()
    await frame.locator("body[data-state='tried after a click']").waitFor()
    for (const modifier of ["Control", "Shift"] as const) {
      await frame.getByRole("button", { name: "Send" }).click({ modifiers: [modifier] })
      await frame.getByText("Drawn link").click({ modifiers: [modifier], force: true })
    }
    await wait(500)
    expect(await frame.locator("body").getAttribute("data-found")).toBe("")
    expect(await frame.locator("body").getAttribute("data-worker")).toBe("ran")
    expect(application.page.context().pages()).toHaveLength(1)
    expect(servers.heard).toEqual([])

    await (await show(place, "leaving.html")).getByText("Still here").waitFor()
  })

  test(`${place}: forms, local storage, modules and fragment links work in a harmless page`, async () => {
    const toDo = await show(place, "to-do.html")
    for (const item of ["milk", "bread"]) {
      await toDo.getByRole("textbox").fill(item)
      await toDo.getByRole("button").click()
    }
    await toDo.getByText("Things: milk bread").waitFor()

    const isInReach = place === "Workspace"
    const image = await show(place, "picture.html")
    await image.getByAltText(isInReach ? "shown" : "missing").waitFor({ state: "attached" })

    const parts = await show(place, "parts.html")
    await parts.getByText("A part of the page, and to read nothing").waitFor()

    const slides = await show(place, "slides.html")
    await slides.waitForURL(/#1$/)
    // A page that is loaded again and again never gets this old.
    await slides.waitForFunction("performance.now() > 1000")
  })
}

test("a page that can't be loaded hides the one before it", async () => {
  const { page } = application
  const isShown = () => page.getByTestId("html-preview-webview").isVisible()
  await show("Preview", "to-do.html")
  expect(await isShown()).toBe(true)
  await page.getByText("site/100%.html", { exact: true }).last().click()
  await page.getByText("Could not load HTML preview").waitFor()
  expect(await isShown()).toBe(false)
  await show("Preview", "to-do.html")
  await expect.poll(isShown).toBe(true)
})

test("a page that keeps focusing its own field gets no key typed in the composer", async () => {
  const input = application.page.getByTestId("chat-composer-input")
  for (const place of ["Preview", "Workspace"] as const) {
    await show(place, "eager.html")
    await input.fill("")
    await input.pressSequentially("Not for you", { delay: 20 })
    expect(await input.inputValue()).toBe("Not for you")
  }
  await input.fill("")
})

test("a page in an endless loop doesn't block the window, and Retry reloads it after a crash", async () => {
  const { page } = application
  await show("Preview", "endless.html")
  await wait(1000)
  const input = page.getByTestId("chat-composer-input")
  await input.click()
  await page.keyboard.type("Typing goes on")
  expect(await input.inputValue()).toBe("Typing goes on")

  // Playwright reports the end of a frame's process as the page's crash.
  const crash = page.waitForEvent("crash")
  process.kill(await busiestProcess(), "SIGKILL")
  await crash
  const { page: again } = await connectToWindow(join(home, ".config/tessro"))
  application.page = again
  await again.getByRole("alert").getByText("HTML preview stopped").waitFor()
  await again.getByRole("button", { name: "Retry" }).click()
  await expect.poll(() => findFrame("Preview", "endless.html")).toBeDefined()

  // A page that blocks leaving goes with Tessro's own page, and makes room for the next.
  await show("Preview", "clinging.html")
  await again.reload()
  await show("Preview", "to-do.html")
})

test("the pages have contacted no host, and opened no URL in the user's browser", async () => {
  const { page } = application
  // A control: the servers and the log do record such requests.
  await page.evaluate(port => {
    for (const origin of [`http://127.0.0.1:${port}`, "https://control.example"]) {
      fetch(`${origin}/control`, { mode: "no-cors" }).catch(() => {})
    }
  }, servers.ports.tcp)
  await expect.poll(() => servers.heard).toContain("GET /control HTTP/1.1")
  expect(servers.heard.filter(line => line !== "GET /control HTTP/1.1")).toEqual(["a connection"])
  expect(existsSync(openedAddress)).toBe(false)

  await application.end()
  const hosts = readFileSync(netLog, "utf8").match(/[\w.-]+\.example\b/g)
  expect([...new Set(hosts)]).toEqual(["control.example"])
})
