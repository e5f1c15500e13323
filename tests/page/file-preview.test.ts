import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { copiedText } from "../copied-text.ts"
import { openPage } from "./open-page.ts"

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openPage("files.html"))
})
beforeEach(async () => {
  await page.reload()
  await file("about.md").waitFor()
})
afterAll(() => close())

const file = (name: string) => page.getByRole("treeitem", { name, exact: true })
const sheet = () => page.getByRole("dialog").first()
const editor = () => sheet().locator(".cm-content")
const button = (name: string) => page.getByRole("button", { name, exact: true })

const folder = "/home/anna/site-redesign"
const callFilesAction = (action: string, payload: object) =>
  page.evaluate(
    request =>
      (window as never as { tessro: { hostInvoke: (it: object) => unknown } }).tessro.hostInvoke(request),
    { id: "test", module: "files", action, payload },
  ) as Promise<{ data: { content: string } }>
const saved = async (name: string) =>
  (await callFilesAction("readText", { path: `${folder}/${name}` })).data.content

test("after many quick clicks the last file is shown, and no worker or editor is left behind", async () => {
  const names = [
    "style-guide.pdf",
    "visits-2026.xlsx",
    "pricing.css",
    "logo.svg",
    "launch-plan.md",
    "damaged.pdf",
  ]
  for (let click = 0; click < 20; click++)
    await file(names[click % names.length]!).click({ noWaitAfter: true })
  await file("visits-2026.xlsx").click()
  await page.getByRole("cell", { name: "2026-01-01" }).waitFor()
  await file("style-guide.pdf").click()
  await page.getByText("Colours").waitFor()
  await file("pricing.css").click()
  await page.locator(".cm-content").getByText("grid;").waitFor()
  expect(await page.locator(".cm-editor").count()).toBe(1)
  await expect.poll(() => page.workers().length).toBeLessThanOrEqual(1)
})

test("a file that can't be shown says why, and the next file opens", async () => {
  for (const [name, text] of [
    ["damaged.pdf", "Failed to load PDF: Invalid PDF structure."],
    ["endless.pdf", "Failed to load PDF: The file is too large to be shown."],
    ["damaged.xlsx", "Failed to load spreadsheet: The file is damaged or no spreadsheet."],
    ["damaged.png", "Image failed to load: The file is damaged."],
    ["locked.pdf", "This file is protected with a password"],
    ["program.bin", "Binary file — text preview unavailable"],
    ["film.mp4", "No preview available for this file"],
    ["offer.docx", "This file format is not supported for built-in preview or diff"],
  ] as const) {
    await file(name).click()
    await page.getByRole("heading", { name: text }).waitFor()
  }
  await file("about.md").click()
  await page.getByRole("heading", { name: "About us" }).waitFor()
})

test.each([
  ["long.md", () => page.getByText("Three things are left:").first(), /^Three things are left:/gm, 200],
  ["visits-2026.xlsx", () => page.getByRole("cell", { name: "2026-01-01" }), /^2026-\d\d-\d\d\t/gm, 199],
])("copying all of %s includes the lines out of view", async (name, start, lines, count) => {
  await file(name).click()
  await start().click()
  await page.keyboard.press("Control+a")
  const text = await copiedText(page)
  expect(text.match(lines)).toHaveLength(count)
})

test("a file has syntax highlighting when it is opened first, and when it is opened again", async () => {
  for (let time = 0; time < 2; time++) {
    await file("package.json").click()
    await page.locator(".cm-line span", { hasText: "site-redesign" }).waitFor()
    await file("about.md").click()
    await page.getByRole("heading", { name: "About us" }).waitFor()
  }
})

test("saving an edit keeps a file's CR LF line ends and its byte order mark", async () => {
  await button("notes/windows.txt").click()
  await editor().press("ControlOrMeta+Home")
  await editor().press("Delete")
  await editor().press("O")
  await editor().press("ControlOrMeta+s")
  await page.getByText("Saved to disk").waitFor()
  expect(await saved("notes/windows.txt")).toBe("\uFEFFOne\r\ntwo\r\nthree\r\n")
  expect(await button("Save").isDisabled()).toBe(true)
})

test("a text that isn't UTF-8 can't be edited", async () => {
  await button("notes/latin.txt").click()
  await editor().waitFor()
  expect(await editor().getAttribute("contenteditable")).toBe("false")
  expect(await button("Save").count()).toBe(0)
  await sheet().getByText("This text is not stored as UTF-8").waitFor()
})

test("saving asks before it overwrites another program's changes", async () => {
  const name = "styles/pricing.css"
  const editAndSave = async (theirs: string) => {
    await editor().press("ControlOrMeta+Home")
    await editor().press("x")
    await callFilesAction("writeText", { path: `${folder}/${name}`, content: theirs })
    await button("Save").click()
    await page.getByRole("dialog", { name: "The file has changed" }).waitFor()
  }
  await button(name).click()
  await editAndSave("theirs")
  expect(await saved(name)).toBe("theirs")
  await button("Load the new text").click()
  await editor().getByText("theirs", { exact: true }).waitFor()

  await editAndSave("theirs again")
  await button("Overwrite").click()
  await page.getByText("Saved to disk").waitFor()
  expect(await saved(name)).toBe("xtheirs")
})

test("Escape closes the editor's search before it closes the sheet", async () => {
  await button("styles/pricing.css").click()
  await editor().press("ControlOrMeta+f")
  const search = sheet().locator(".cm-search")
  await search.waitFor()
  await page.keyboard.press("Escape")
  await search.waitFor({ state: "detached" })
  expect(await editor().count()).toBe(1)
  await page.keyboard.press("Escape")
  await editor().waitFor({ state: "detached" })
})

test("closing a file with unsaved changes asks first", async () => {
  await button("package.json").click()
  await editor().press("x")
  await button("Close").click()
  await page.getByRole("dialog", { name: "Unsaved changes" }).waitFor()
  await button("Cancel").click()
  expect(await editor().textContent()).toContain("x{")
  await button("Close").click()
  await button("Close without saving").click()
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0)
})
