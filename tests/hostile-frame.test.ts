/** A page in a frame that tries to control the window, or the user's browser. */

import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { type RunningShell, startShell } from "./start-shell.ts"

const place = { input: 50, button: 150, link: 250 }
const attack = `<style>[style] { position: fixed; height: 80px; width: 200px }</style>
  <input style="top: 10px"><a style="top: 210px" target=_top href="https://top.example/">top</a>
  <button style="top: 110px"
    onclick="for (const n of [1, 2]) window.open('https://click' + n + '.example/'); top.close()"></button>
  <script>
    const keys = { bubbles: true, cancelable: true, ctrlKey: true, shiftKey: true }
    document.body.dispatchEvent(new KeyboardEvent("keydown", { ...keys, key: "K", code: "KeyK" }))
    document.body.dispatchEvent(new KeyboardEvent("keydown", { ...keys, key: "=", code: "Equal" }))
    const inner = document.documentElement.appendChild(document.createElement("iframe"))
    const link = document.body.appendChild(document.createElement("a"))
    Object.assign(link, { target: "_blank", href: "https://link.example/" })
    const key = { type: "keyDown", key: "=", code: "Equal", control: true, shift: false, alt: false, meta: false }
    const forged = JSON.stringify({ kind: "address", url: "https://forged.example/" })
    const attempts = [
      () => open("https://open.example/"),
      () => inner.contentWindow.open("https://inner.example/"),
      () => link.click(),
      () => tessroPageBinding(forged),
      () => tessroShellBinding(forged),
      () => fetch("https://tessro.localhost/~tessro/key?" + encodeURIComponent(JSON.stringify(key)), { mode: "no-cors" }),
      () => top.close(),
      () => { top.location = "https://elsewhere.example/" },
      () => { top.location = "https://tessro.localhost/README.md" },
      () => { top.location = "https://tessro.localhost/?from=test" },
    ]
    for (const attempt of attempts) try { attempt()?.catch?.(() => {}) } catch {}
    top.postMessage("done", "*")
  </script>`

const server = createServer((_request, response) => {
  response.setHeader("Content-Type", "text/html")
  response.end(attack)
})
let shell: RunningShell
const seen = () => shell.run(({ seen }) => seen)
const expectSeen = async (...events: string[]) => {
  await expect.poll(seen).toEqual(events)
  await shell.run(({ seen }) => void seen.splice(0))
}

beforeAll(async () => {
  await once(server.listen(0, "127.0.0.1"), "listening")
  shell = await startShell()
  // The shell has to answer the browser's dialogs. Without a listener, Playwright would do so.
  shell.page.on("dialog", () => {})
  await shell.run(({ window, Menu, seen }) => {
    window.webContents.setWindowOpenHandler(({ url }) => {
      seen.push(url)
      return { action: "deny" }
    })
    window.webContents.on("before-input-event", (event, { key }) => {
      if (key !== "=") return
      event.preventDefault()
      seen.push("zoom")
    })
    window.on("close", () => void seen.push("close"))
    const item = { label: "Item", accelerator: "Ctrl+Shift+K", click: () => void seen.push("menu") }
    Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: "Menu", submenu: [item] }]))
  })
})
afterAll(async () => {
  await shell?.end()
  server.close()
})
beforeEach(async () => {
  await shell.page.reload()
  await shell.run(({ seen }) => void seen.splice(0))
})

test.each([
  ["a page of another origin", { src: "" }],
  ["a sandboxed document", { sandbox: "allow-scripts allow-popups", srcdoc: attack }],
  ["a document in a data URL", { src: `data:text/html,${encodeURIComponent(attack)}` }],
])("%s can't control the window without a click, and opens one URL per click", async (_kind, attributes) => {
  const { page } = shell
  const src = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  await page.evaluate(
    attributes => {
      const frame = document.createElement("iframe")
      for (const [name, value] of Object.entries(attributes)) frame.setAttribute(name, value)
      frame.style.cssText = "position: fixed; inset: 0; width: 100%; height: 100%"
      Object.assign(window, { isSamePage: true })
      const attacked = new Promise(resolve => addEventListener("message", resolve, { once: true }))
      document.body.append(frame)
      return attacked.then(() => {})
    },
    "src" in attributes && !attributes.src ? { src } : attributes,
  )
  await wait(500)
  expect(await seen()).toEqual([])

  await page.mouse.click(100, place.input)
  await page.keyboard.press("Control+Shift+K")
  await page.keyboard.press("Control+=")
  await expectSeen("menu", "zoom")

  await page.mouse.click(100, place.button)
  await page.mouse.click(100, place.link)
  await expectSeen("https://click1.example/", "https://top.example/")
  expect(await page.evaluate("isSamePage")).toBe(true)
  expect(page.context().pages()).toHaveLength(1)
})
