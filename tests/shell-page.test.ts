import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import { type RunningShell, startShell } from "./start-shell.ts"

/** What the page can do, and what it can't, in the window of the real shell. */

declare const tessro: HostBridge

let shell: RunningShell

beforeAll(async () => {
  shell = await startShell()
  await shell.run(({ window, seen }) => {
    window.webContents.setWindowOpenHandler(({ url }) => {
      seen.push(url)
      return { action: "deny" }
    })
  })
})
afterAll(() => shell?.end())
beforeEach(() => shell.run(({ seen }) => void seen.splice(0)))

const seen = () => shell.run(({ seen }) => seen)

test("values come back from the main process as they were sent, large ones too", async () => {
  const answer = await shell.page.evaluate(async () => {
    const sent = {
      a: null,
      b: new Uint8Array(20 * 2 ** 20).map((_, i) => i * 7),
      c: [{ d: new Uint8Array(3) }],
    }
    const { b, ...rest } = (await tessro.hostInvoke(sent as never)) as unknown as typeof sent
    return {
      same: b instanceof Uint8Array && b.every((byte, i) => byte === sent.b[i]),
      length: b.length,
      rest,
    }
  })
  expect(answer).toEqual({
    same: true,
    length: 20 * 2 ** 20,
    rest: { a: null, c: [{ d: new Uint8Array(3) }] },
  })
})

test("no frame in the page finds the way to the main process", async () => {
  const { page } = shell
  await page.evaluate(() => {
    for (const source of [{ srcdoc: "<p>own</p>" }, { src: "data:text/html,<p>foreign</p>" }]) {
      document.body.append(Object.assign(document.createElement("iframe"), source))
    }
  })
  await expect.poll(() => page.frames().length).toBe(3)
  for (const frame of page.frames().slice(1)) {
    await frame.locator("p").waitFor()
    const found = () =>
      Object.getOwnPropertyNames(globalThis).filter(name => /tessro|desktopBridge/i.test(name))
    expect(await frame.evaluate(found)).toEqual([])
  }
  expect(
    await page.evaluate(() =>
      Object.getOwnPropertyNames(window).filter(name => /tessro|desktopBridge/i.test(name)),
    ),
  ).toEqual(["tessro", "desktopBridge"])
})

test("dropped files and folders have their paths when the page hears of the drop", async () => {
  const { page, home } = shell
  const folder = join(home, "a folder")
  const file = join(folder, "ä.txt")
  mkdirSync(folder)
  writeFileSync(file, "text")
  await page.evaluate(() => {
    const area = document.querySelector("textarea")!
    area.addEventListener("dragover", event => event.preventDefault())
    area.addEventListener("drop", event => {
      event.preventDefault()
      const { getPathForFile } = (
        window as never as { desktopBridge: { getPathForFile(file: File): string } }
      ).desktopBridge
      area.value = [...event.dataTransfer!.files, new File([], "made")].map(getPathForFile).join("|")
    })
  })
  const session = await page.context().newCDPSession(page)
  const drop = async (x: number, y: number) => {
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      await session.send("Input.dispatchDragEvent", {
        type,
        x,
        y,
        data: { items: [], files: [file, folder], dragOperationsMask: 1 },
      })
    }
  }
  const { x, y } = (await page.locator("textarea").boundingBox())!
  await drop(x + 5, y + 5)
  await expect.poll(() => page.locator("textarea").inputValue()).toBe(`${file}|${folder}|`)
  const url = page.url()
  await drop(600, 600)
  await page.evaluate("new Promise(requestAnimationFrame)")
  expect(page.url()).toBe(url)
  expect(page.context().pages().length).toBe(1)
})

test("the page stays where it is; addresses that want its place or a window go to the application", async () => {
  const { page } = shell
  const url = page.url()
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      `<a id=plain href="https://a.example/">plain</a> <a id=blank target=_blank href="https://b.example/">blank</a>`,
    )
  })
  await page.click("#plain")
  await page.click("#blank")
  await page.click("#plain", { button: "middle" })
  await page.click("#plain", { modifiers: ["Control"] })
  await page.click("#plain", { modifiers: ["Shift"] })
  await page.evaluate(() => {
    window.open("https://c.example/")
  })
  await page.evaluate(() => {
    location.href = "https://d.example/"
  })
  await expect
    .poll(seen)
    .toEqual([
      "https://a.example/",
      "https://b.example/",
      "https://a.example/",
      "https://a.example/",
      "https://a.example/",
      "https://c.example/",
      "https://d.example/",
    ])
  expect(page.url()).toBe(url)
  expect(page.context().pages().length).toBe(1)
})

test("zoom is that of the browser, so the page finds less room", async () => {
  const width = () => shell.page.evaluate("innerWidth")
  await shell.run(({ window }) => window.webContents.setZoomLevel(1))
  await expect.poll(width).toBe(1000)
  await shell.run(({ window }) => window.webContents.setZoomLevel(0))
  await expect.poll(width).toBe(1200)
})

test("an answer for the page before a reload doesn't reach the new one", async () => {
  const { page } = shell
  await shell.run(({ ipcMain, seen }) => {
    ipcMain.removeHandler("host:invoke")
    ipcMain.handle("host:invoke", () => new Promise(answer => seen.push(answer)))
  })
  const ask = () => page.evaluate(() => tessro.hostInvoke({} as never))
  const requests = () => shell.run(({ seen }) => seen.length)

  ask().catch(() => {})
  await expect.poll(requests).toBe(1)
  await page.reload()
  const answer = ask()
  await expect.poll(requests).toBe(2)
  await shell.run(({ seen }) => {
    const [first, second] = seen as ((answer: string) => void)[]
    first!("old")
    second!("new")
  })
  expect(await answer).toBe("new")
})
