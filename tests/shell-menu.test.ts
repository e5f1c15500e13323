import { afterAll, beforeAll, expect, test } from "vitest"
import { type RunningShell, startShell } from "./start-shell.ts"
import { waitForOverlay, waitForOverlayEnd } from "./wait-for-overlay.ts"

let shell: RunningShell

beforeAll(async () => {
  shell = await startShell()
  await shell.run(({ Menu, seen }) => {
    const file = [
      { label: "New", accelerator: "CmdOrCtrl+N", click: () => seen.push("new") },
      { label: "Third", accelerator: "CmdOrCtrl+3", click: () => seen.push("third") },
    ]
    const edit = [{ label: "Select All", role: "selectAll" as const }]
    const template = [
      { label: "File", submenu: file },
      { label: "Edit", submenu: edit },
    ]
    Menu.setApplicationMenu(Menu.buildFromTemplate(template), "en")
  })
})
afterAll(() => shell?.end())

const press = async (...keys: string[]) => {
  for (const key of keys) await shell.page.keyboard.press(key)
}
const text = () => shell.page.locator("textarea")

test("a menu shortcut works while the menu is closed, unless the page handles the key", async () => {
  const { page } = shell
  const chosen = () => shell.run(({ seen }) => seen.splice(0))
  await press("Control+n")
  await expect.poll(chosen).toEqual(["new"])
  await page.evaluate(() => addEventListener("keydown", event => event.key === "n" && event.preventDefault()))
  await press("Control+n", "Control+3")
  await expect.poll(chosen).toEqual(["third"])
})

test("Shift+Escape doesn't open the browser's task manager", async () => {
  const { page } = shell
  await page.evaluate(() => addEventListener("keydown", event => Object.assign(globalThis, { event })))
  for (const [key, isTaken] of [
    ["Shift+Escape", true],
    ["Escape", false],
  ] as const) {
    await press(key)
    expect(await page.evaluate("event.defaultPrevented")).toBe(isTaken)
  }
})

test("Alt opens the menu; its keys don't reach the page, and the text field regains the focus", async () => {
  await text().fill("old words")
  await press("Alt")
  await waitForOverlay(shell.page)
  await press("ArrowRight", "ArrowDown", "Enter")
  await waitForOverlayEnd(shell.page)
  await expect.poll(() => shell.page.evaluate("getSelection().toString()")).toBe("old words")
  await press("x")
  expect(await text().inputValue()).toBe("x")
  expect(await shell.page.evaluate("keys")).not.toContain("ArrowRight")
})

test("the context menu offers the commands for a text field, and doesn't open elsewhere", async () => {
  await text().fill("moved")
  await press("Control+a")
  await text().click({ button: "right" })
  const menu = await waitForOverlay(shell.page)
  expect(await menu.locator("button:enabled span").allTextContents()).toEqual([
    "Cut",
    "Copy",
    "Paste",
    "Select All",
  ])
  await menu.getByText("Cut").click()
  await waitForOverlayEnd(shell.page)
  await expect.poll(() => text().inputValue()).toBe("")
  await shell.page.mouse.click(900, 700, { button: "right" })
  await text().click({ button: "right" })
  await (await waitForOverlay(shell.page)).getByText("Paste").click()
  await expect.poll(() => text().inputValue()).toBe("moved")
})
