/** What the page can do, and what it can't, in the window of the real shell. */

import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import { type RunningShell, startShell } from "./start-shell.ts"

declare const tessro: HostBridge

const foreignServer = createServer((request, response) => {
  response.setHeader("Content-Type", "text/html")
  response.end(`<p>${request.url}</p><a href=/next>next</a><a target=_top href=/top>top</a>`)
})
let foreign: string
let shell: RunningShell

beforeAll(async () => {
  await once(foreignServer.listen(0, "127.0.0.1"), "listening")
  foreign = `http://127.0.0.1:${(foreignServer.address() as AddressInfo).port}`
  shell = await startShell()
  await shell.run(({ window, seen }) => {
    window.webContents.setWindowOpenHandler(({ url }) => {
      seen.push(url)
      return { action: "deny" }
    })
  })
})
afterAll(async () => {
  await shell?.end()
  foreignServer.close()
})
beforeEach(async () => {
  await shell.run(({ seen }) => void seen.splice(0))
  await shell.page.reload()
})

const seen = () => shell.run(({ seen }) => seen)
const expectSamePage = async () => {
  expect(shell.page.url()).toBe("https://tessro.localhost/?from=test")
  expect(shell.page.context().pages()).toHaveLength(1)
}

test("values come back from the main process unchanged, including large and binary ones", async () => {
  const response = await shell.page.evaluate(async () => {
    const bytes = new Uint8Array(20 * 2 ** 20).map((_, i) => i * 7)
    const text = Array.from({ length: 500_000 }, (_, i) => `${i} ä`).join()
    const sent = { a: null, b: bytes, c: [{ d: new Uint8Array([1, 2]) }], text }
    const { b, ...rest } = (await tessro.hostInvoke(sent as never)) as unknown as typeof sent
    const isSame = b.length === bytes.length && b.every((byte, i) => byte === bytes[i])
    return { ...rest, isSame, text: rest.text === text }
  })
  expect(response).toEqual({ isSame: true, text: true, a: null, c: [{ d: new Uint8Array([1, 2]) }] })
})

test("frames in the page can't access the bridge to the main process", async () => {
  const { page } = shell
  await page.evaluate(foreign => {
    for (const source of [{ srcdoc: "<p>own</p>" }, { src: foreign }]) {
      document.body.append(Object.assign(document.createElement("iframe"), source))
    }
  }, foreign)
  await expect.poll(() => page.frames()).toHaveLength(3)
  const [top, ...frames] = page.frames()
  const bridges = () =>
    Object.getOwnPropertyNames(globalThis).filter(name => /tessro|desktopBridge/i.test(name))
  expect(await top!.evaluate(bridges)).toEqual(["tessro", "desktopBridge"])
  for (const frame of frames) {
    await frame.locator("p").waitFor()
    expect(await frame.evaluate(bridges)).toEqual([])
  }
})

test("a page in a frame can navigate within the frame, but not the window", async () => {
  const { page } = shell
  await page.evaluate(src => {
    document.body.append(Object.assign(document.createElement("iframe"), { src }))
  }, foreign)
  const frame = page.frameLocator("iframe")
  await frame.getByText("next").click()
  await frame.getByText("/next").waitFor()
  await frame.getByText("top", { exact: true }).click()
  await expect.poll(seen).toEqual([`${foreign}/top`])
  await expectSamePage()
})

test("the page gets the paths of dropped and picked files, and a drop elsewhere opens nothing", async () => {
  const { page, home } = shell
  const folder = join(home, "a folder")
  const file = join(folder, "ä.txt")
  mkdirSync(folder)
  writeFileSync(file, "text")
  const session = await page.context().newCDPSession(page)
  const drop = async (x: number, y: number, content: object = { files: [file, folder] }) => {
    const data = { items: [], dragOperationsMask: 1, ...content }
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      await session.send("Input.dispatchDragEvent", { type, x, y, data })
    }
  }
  const paths = () => page.evaluate("window.paths")

  const { x, y } = (await page.locator("textarea").boundingBox())!
  await drop(x + 5, y + 5)
  await expect.poll(paths).toEqual([file, folder])

  const { result } = await session.send("Runtime.evaluate", {
    expression: "document.querySelector('[type=file]')",
  })
  await session.send("DOM.setFileInputFiles", { files: [file], objectId: result.objectId })
  await expect.poll(paths).toEqual([file])

  // Files that are dropped elsewhere open nothing.
  await drop(600, 600)
  await page.evaluate("new Promise(requestAnimationFrame)")
  await expectSamePage()

  // The browser inserts text into a text field on its own.
  const field = page.getByRole("searchbox")
  const place = (await field.boundingBox())!
  await drop(place.x + 5, place.y + 5, { items: [{ mimeType: "text/plain", data: "words" }] })
  await expect.poll(() => field.inputValue()).toBe("words")
})

test("URLs that links and scripts open go to the application instead of replacing the page", async () => {
  const { page } = shell
  const plain = page.getByText("plain")
  await plain.click()
  await page.getByText("blank").click()
  await plain.click({ button: "middle" })
  await plain.click({ modifiers: ["Control"] })
  await plain.click({ modifiers: ["Shift"] })
  await page.evaluate(() => {
    window.open("/of-its-own")
    window.open("https://opened.example/")
    location.href = "https://led-away.example/"
  })
  const names = ["plain", "blank", "plain", "plain", "plain", "opened", "led-away"]
  await expect.poll(seen).toEqual(names.map(name => `https://${name}.example/`))
  await expectSamePage()
})

test("the page can change its query but not its path, and a reload restores the start URL", async () => {
  const { page } = shell
  await page.evaluate(() => {
    for (const path of ["README.md", "/other/"]) {
      const link = document.createElement("a")
      link.href = path
      link.click()
    }
  })
  await page.evaluate("new Promise(requestAnimationFrame)")
  await expectSamePage()
  await page.evaluate(() => {
    location.search = "?changed"
  })
  await page.waitForURL("https://tessro.localhost/?changed")
  await page.evaluate("location.hash = '#/place'")
  await shell.run(({ window }) => window.webContents.reload({ ignoreCache: false }))
  await page.waitForURL("https://tessro.localhost/?from=test")
})

test.each(["?from=test", "?changed"])(
  "at %s, reloading a busy page works, and doesn't count as closing the window",
  async search => {
    const { page } = shell
    const there = page.waitForEvent("load")
    await page.evaluate(search => {
      setTimeout(() => {
        location.search = search
      })
    }, search)
    await there
    await shell.run(({ window, seen }) => void window.once("close", () => seen.push("close")))
    await page.evaluate(() => {
      setTimeout(() => {
        const end = performance.now() + 1200
        while (performance.now() < end);
        history.pushState(null, "")
      })
    })
    const loaded = page.waitForEvent("load")
    await shell.run(({ window }) => window.webContents.reload({ ignoreCache: false }))
    await loaded
    expect(await seen()).toEqual([])
  },
)

test("zooming in narrows the page's viewport", async () => {
  const width = () => shell.page.evaluate("innerWidth")
  await shell.run(({ window }) => window.webContents.setZoomLevel(1))
  await expect.poll(width).toBe(1000)
  await shell.run(({ window }) => window.webContents.setZoomLevel(0))
  await expect.poll(width).toBe(1200)
})

test("a response to the page before a reload doesn't reach the new page", async () => {
  const { page } = shell
  await shell.run(({ ipcMain, seen }) => {
    ipcMain.removeHandler("host:invoke")
    ipcMain.handle("host:invoke", () => new Promise(response => seen.push(response)))
  })
  const invoke = () => page.evaluate(() => tessro.hostInvoke({} as never))
  const requests = () => shell.run(({ seen }) => seen.length)

  invoke().catch(() => {})
  await expect.poll(requests).toBe(1)
  await page.reload()
  const response = invoke()
  await expect.poll(requests).toBe(2)
  await shell.run(({ seen }) => {
    const [first, second] = seen as ((response: string) => void)[]
    first!("old")
    second!("new")
  })
  expect(await response).toBe("new")
})

test("on Wayland, a hidden page returns in a new window without being reloaded", async () => {
  const { page, run } = shell
  const session = await page.context().newCDPSession(page)
  const getWindow = () => session.send("Browser.getWindowForTarget")
  const { windowId } = await getWindow()
  await page.evaluate(() => {
    document.title = "still the same page"
  })
  await run(({ window }) => {
    process.env.WAYLAND_DISPLAY = "wayland-0"
    window.hide()
  })
  await expect.poll(async () => (await getWindow()).bounds.windowState).toBe("minimized")
  await run(({ window }) => window.show())
  await expect.poll(async () => (await getWindow()).windowId).not.toBe(windowId)
  expect((await getWindow()).bounds.windowState).toBe("normal")
  expect(await page.title()).toBe("still the same page")
})

// The last test, since it disconnects Playwright: a second debugger would resume the worker that the shell has paused.
test("the page can start a worker", async () => {
  const { page, run } = shell
  await run(({ ipcMain, seen }) => {
    ipcMain.removeHandler("host:invoke")
    ipcMain.handle("host:invoke", (_event, value) => void seen.push(value))
  })
  await page.evaluate(() => {
    const start = () => {
      const script = new Blob(["postMessage('from the worker')"], { type: "text/javascript" })
      new Worker(URL.createObjectURL(script)).onmessage = ({ data }) => void tessro.hostInvoke(data)
    }
    setTimeout(start, 500)
  })
  await page.context().browser()!.close()
  await expect.poll(seen).toEqual(["from the worker"])
})
