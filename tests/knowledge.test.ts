import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { dropFiles } from "./drop-files.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
let page: Page
const home = mkdtempSync(join(tmpdir(), "tessro-knowledge-"))
const vault = join(home, ".brantlix/knowledge")

const put = (path: string, text: string) => {
  mkdirSync(join(vault, path, ".."), { recursive: true })
  writeFileSync(join(vault, path), text)
}
const textOf = (path: string) => readFileSync(join(vault, path), "utf8")

const button = (name: string) => page.getByRole("button", { name, exact: true })
const row = (name: string) => page.getByTestId("knowledge-file").filter({ hasText: name })
const open = async (name: string) => {
  await row(name).click()
  await page.getByRole("heading", { name, exact: true, level: 2 }).waitFor()
}
const editor = () => page.getByRole("textbox", { name: "Edit" })
const panel = () => page.getByTestId("knowledge-capture-panel")

beforeAll(async () => {
  put("项目资料/Office move.md", "We move in **February**.\n")
  put("Price list.md", "Shelf 40\n")
  application = await startApplication(home)
  page = application.page
  await page.getByTestId("sidebar-nav-knowledge").click()
})
afterAll(() => application?.quit())
beforeEach(() => page.getByTestId("knowledge-file").first().waitFor())

test("a dropped file becomes a note without overwriting one of the same name", async () => {
  put("未分类/Minutes.md", "the first minutes")
  const file = join(home, "Minutes.txt")
  writeFileSync(file, "Bring chairs.\n")
  await button("Capture").click()
  await dropFiles(panel(), file)
  await panel().getByText("Minutes.txt").waitFor()
  expect(await panel().getByPlaceholder("Title").inputValue()).toBe("Minutes")
  await button("Save to Knowledge").click()
  await page.getByText("Local Knowledge Base/Uncategorized/Minutes-2.md").waitFor()
  expect(textOf("未分类/Minutes-2.md")).toBe("# Minutes\n\n## Minutes.txt\n\nBring chairs.\n")
  expect(textOf("未分类/Minutes.md")).toBe("the first minutes")
  expect(await panel().count()).toBe(0)
})

test("a note that can't be captured keeps its text in the form, and the error says why", async () => {
  await button("Capture").click()
  await page.keyboard.type("Plan")
  await panel().getByPlaceholder("Catalogue").fill("../x")
  await panel().locator("textarea").fill("words")
  await page.keyboard.press("Tab")
  await button("Save to Knowledge").click()
  await page.getByText("That catalogue lies outside the knowledge base.").waitFor()
  expect(await panel().locator("textarea").inputValue()).toBe("words")
  await panel().getByPlaceholder("Catalogue").fill("Projects")
  await page.keyboard.press("Enter")
  await page.getByRole("heading", { name: "Plan", level: 2 }).waitFor()
  expect(textOf("项目资料/Plan.md")).toBe("# Plan\n\nwords\n")
})

test("unsaved edits of a note are kept while another note or page is shown", async () => {
  await open("Office move")
  await button("Edit").press("Enter")
  await page.keyboard.press("Control+End")
  await page.keyboard.type("Call the movers.")
  await open("Price list")
  expect(await editor().count()).toBe(0)
  await page.getByTestId("sidebar-new-chat").click()
  await page.getByTestId("sidebar-nav-knowledge").click()
  await open("Office move")
  expect(await editor().inputValue()).toBe("We move in **February**.\nCall the movers.")
  await button("Save").press("Enter")
  await page.getByText("Note saved").waitFor()
  expect(textOf("项目资料/Office move.md")).toBe("We move in **February**.\nCall the movers.")
  await page.locator("strong", { hasText: "February" }).waitFor()
})

test("saving a note asks before it overwrites another program's changes, and refuses over 2 MB", async () => {
  await open("Price list")
  await button("Edit").click()
  await page.keyboard.type("My ")
  put("Price list.md", "Shelf 45\n")
  await button("Save").click()
  await page.getByRole("dialog").waitFor()
  expect(textOf("Price list.md")).toBe("Shelf 45\n")
  await button("Load the new text").click()
  await page.getByText("Shelf 45").waitFor()
  await button("Edit").click()
  await editor().fill("x".repeat(2_100_000))
  await button("Save").click()
  await page.getByText("It is longer than 2 MB. Split it into several notes.").waitFor()
  expect((await editor().inputValue()).length).toBe(2_100_000)
  await button("Cancel").click()
  await button("Close without saving").click()
  await page.getByText("Shelf 45").waitFor()
})

test("double-clicking Delete removes one note, and not also the one that opens next", async () => {
  for (const name of ["One", "Two"]) put(`${name}.md`, name)
  await button("Refresh").click()
  await open("One")
  const notes = await page.getByTestId("knowledge-file").count()
  await button("Delete").hover()
  const click = async (clickCount: number) => {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
  }
  await click(1)
  await page.getByRole("heading", { name: "One", level: 2 }).waitFor({ state: "detached" })
  await page.getByRole("heading", { level: 2 }).waitFor()
  await click(2)
  await button("Refresh").click()
  await page.waitForTimeout(300)
  expect(await page.getByTestId("knowledge-file").count()).toBe(notes - 1)
  expect(existsSync(join(vault, "One.md"))).toBe(false)
})

test("a note can be created, found and deleted with the keyboard alone", async () => {
  await button("New Note").press("Enter")
  await editor().waitFor()
  await expect.poll(() => editor().evaluate(field => field === document.activeElement)).toBe(true)
  await page.keyboard.type("Second floor")
  expect(await editor().inputValue()).toBe("# new knowledge\n\nSecond floor")
  await page.keyboard.press("Control+A")
  await page.keyboard.type("# Printer\n\nSecond floor")
  await button("Save").press("Enter")
  await page.getByRole("heading", { name: "Printer", level: 2 }).waitFor()
  const search = page.getByRole("searchbox")
  await search.fill("new-note")
  await expect.poll(() => page.getByTestId("knowledge-file").count()).toBe(1)
  await search.press("Tab")
  // The first Tab has led to the field's clear button.
  await page.keyboard.press("Tab")
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
  const path = (await page.getByText(/^Local Knowledge Base\/Uncategorized\/new-note/).innerText())
    .split("/")
    .at(-1)!
  await button("Delete").press("Enter")
  await expect.poll(() => existsSync(join(vault, "未分类", path))).toBe(false)
  await expect.poll(() => page.getByRole("tree").evaluate(tree => tree === document.activeElement)).toBe(true)
})
