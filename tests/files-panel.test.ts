import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { copiedText } from "./copied-text.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-files-panel-"))
const control = join(home, "control.json")

let application: RunningApplication

beforeAll(async () => {
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
})
afterAll(() => application?.quit())

const patch = (...lines: string[]) => ["*** Begin Patch", ...lines, "*** End Patch"].join("\n")

async function askAndWait(prompt: string, ...turn: ScriptStep[]): Promise<void> {
  const { page } = application
  writeFileSync(control, JSON.stringify({ turns: [[...turn, { text: `Done: ${prompt}` }]] }))
  await page.getByTestId("chat-composer-input").fill(prompt)
  await page.keyboard.press("Enter")
  await page.getByText(`Done: ${prompt}`).waitFor()
}

test("the panel shows one diff for all edits of a file, and both paths of a moved file", async () => {
  const { page } = application
  const write = { name: "write", input: { path: "notes.md", content: "one\ntwo\n" } }
  const edit = { name: "edit", input: { path: "notes.md", edits: [{ oldText: "two", newText: "three" }] } }
  await askAndWait("Write", { tool: write }, { tool: edit })
  await page.getByRole("button", { name: "Workspace", exact: true }).click()
  await page.getByRole("tab", { name: "Changes" }).click()
  await page.getByRole("heading", { name: "File changes (1)" }).waitFor()
  const sides = async () => {
    const texts = await page.locator(".tessro-diff-editor .cm-content").allInnerTexts()
    return texts.map(text => text.trimEnd())
  }
  await expect.poll(sides).toEqual(["", "one\nthree"])

  const move = patch("*** Update File: notes.md", "*** Move to: plan.md", "@@", "-one", "+zero")
  await askAndWait("Move", { tool: { name: "apply_patch", input: { input: move } } })
  await page.getByRole("heading", { name: "File changes (2)" }).waitFor()
  expect(await page.locator("[id^=acp-change-file-]").allInnerTexts()).toEqual([
    expect.stringContaining("notes.md"),
    expect.stringContaining("plan.md"),
  ])
})

test("a new file appears in the tree without moving the selected row or reloading its preview", async () => {
  const { page } = application
  const workspace = join(home, ".brantlix/workspace")
  for (let index = 0; index < 30; index++) {
    for (const name of [`b-${index}.md`, `x-${index}.md`]) writeFileSync(join(workspace, name), "")
  }
  writeFileSync(join(workspace, "m.html"), "<button onclick='textContent++'>0</button>")
  await page.getByRole("tab", { name: "Workspace" }).click()
  await page.getByRole("button", { name: "Refresh", exact: true }).click()
  const tree = page.getByRole("tree")
  const file = (name: string) => tree.getByRole("treeitem", { name, exact: true })
  await file("b-0.md").waitFor()
  await tree.evaluate(element => element.scrollTo({ top: 500 }))
  await file("m.html").click()
  const tally = page.frameLocator("iframe[partition]").getByRole("button")
  await tally.click()
  const scrollTop = () => tree.evaluate(element => element.scrollTop)
  const [place, top] = [await file("m.html").boundingBox(), await scrollTop()]

  await askAndWait("Add", { tool: { name: "write", input: { path: "a-new.md", content: "" } } })
  await expect.poll(scrollTop).toBeGreaterThan(top)
  expect(await file("m.html").boundingBox()).toEqual(place)
  expect(await file("m.html").getAttribute("aria-selected")).toBe("true")
  expect(await tally.innerText()).toBe("1")
  await tree.evaluate(element => element.scrollTo({ top: 0 }))
  await file("a-new.md").waitFor()
})

test("a table in an old encoding is readable, and only such a table loads the encoding detector", async () => {
  const { page } = application
  const workspace = join(home, ".brantlix/workspace")
  writeFileSync(join(workspace, "a-new.xls"), "编号,名\n1,柜子\n")
  // The same as a Chinese spreadsheet program saves it.
  writeFileSync(join(workspace, "a-old.xls"), Buffer.from("b1e0bac52cc3fb0a312cb9f1d7d30a", "hex"))
  await page.getByRole("button", { name: "Refresh", exact: true }).click()
  for (const [name, isGuessed] of [
    ["a-new.xls", false],
    ["a-old.xls", true],
  ] as const) {
    await page.getByRole("treeitem", { name }).click()
    await page.getByRole("region", { name }).getByRole("cell", { name: "柜子" }).waitFor()
    const reader = page.workers().at(-1)!
    const loaded = await reader.evaluate(() => performance.getEntriesByType("resource").map(it => it.name))
    expect(loaded).toEqual(isGuessed ? [expect.stringContaining("guess-encoding")] : [])
  }
})

test("the line in view doesn't move when the agent changes the file above and below it", async () => {
  const { page } = application
  const lines = Array.from({ length: 300 }, (_, index) => `line ${index}`)
  writeFileSync(join(home, ".brantlix/workspace/c-long.txt"), lines.join("\n"))
  await page.getByRole("button", { name: "Refresh", exact: true }).click()
  await page.getByRole("treeitem", { name: "c-long.txt" }).click()
  const line = (text: string) => page.locator(".cm-line").getByText(text, { exact: true })
  await line("line 0").waitFor()
  // Without the mouse wheel, after which the text may still be moving when its position is read.
  await line("line 0").evaluate(first => first.closest(".cm-scroller")!.scrollTo({ top: 2000 }))
  const read = line("line 110")
  const place = await read.boundingBox()

  const edits = [20, 250].map(index => ({ oldText: `line ${index}\n`, newText: "new\n".repeat(201) }))
  await askAndWait("Change", { tool: { name: "edit", input: { path: "c-long.txt", edits } } })
  await page.locator(".cm-lineNumbers").getByText("311", { exact: true }).waitFor()
  expect(await read.boundingBox()).toEqual(place)
})

test("folders with many files don't hide the folders after them", async () => {
  const { page } = application
  const folders = Array.from({ length: 10 }, (_, index) => `part-${index}`)
  for (const folder of folders) {
    const path = join(home, ".brantlix/workspace", folder)
    mkdirSync(path)
    for (let index = 0; index < 600; index++) writeFileSync(join(path, `${index}.txt`), "")
  }
  await page.getByRole("button", { name: "Refresh", exact: true }).click()
  const tree = page.getByRole("tree")
  await tree.evaluate(element => element.scrollTo({ top: 0 }))
  for (const name of folders) await tree.getByRole("treeitem", { name, exact: true }).waitFor()
  expect(await tree.getByText("Directory truncated").count()).toBe(0)
})

test("the preview of a long text is copied whole, and follows the agent's edits and deletion", async () => {
  const { page } = application
  const text = Array.from({ length: 300 }, (_, index) => `Mrs Miller ${index}\n`).join("\n")
  await askAndWait("Letter", {
    tool: { name: "write", input: { path: "letter.md", content: `---\nto: her\n---\n${text}` } },
  })
  await page.getByTestId("acp-file-button").last().click()
  const line = (text: string) => page.getByTestId("artifact-panel-aside").getByText(text, { exact: true })
  await line("Mrs Miller 0").click()
  await page.keyboard.press("ControlOrMeta+a")
  expect((await copiedText(page)).match(/to: her|Miller \d+/g)).toHaveLength(301)

  const edits = [{ oldText: "Mrs Miller 0\n", newText: "Mr Smith\n" }]
  await askAndWait("Rename", { tool: { name: "edit", input: { path: "letter.md", edits } } })
  await line("Mr Smith").waitFor()
  const move = patch("*** Delete File: letter.md")
  await askAndWait("Delete", { tool: { name: "apply_patch", input: { input: move } } })
  await page.getByRole("heading", { name: "File not found" }).waitFor()
})

test("a report shows its images, and later the new ones, in the Preview and the Workspace tab", async () => {
  const { page } = application
  const write = (path: string, content: string): ScriptStep => ({
    tool: { name: "write", input: { path, content } },
  })
  const draw = (width: number) =>
    write("chart.svg", `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="30"/>`)
  const report = "![Chart](chart.svg) ![Chart](~/.brantlix/workspace/chart.svg)"
  await askAndWait("Report", draw(60), write("a-report.md", report), { text: "MEDIA:a-report.md\n\n" })
  await page.getByTestId("acp-attachment-path").last().click()
  const widths = () =>
    page
      .getByAltText("Chart")
      .evaluateAll(images => images.map(image => (image as HTMLImageElement).naturalWidth))
  await expect.poll(widths).toEqual([60, 60])
  await page.getByRole("tab", { name: "Workspace" }).click()
  await page.getByRole("tree").evaluate(element => element.scrollTo({ top: 0 }))
  await page.getByRole("treeitem", { name: "a-report.md" }).click()
  await expect.poll(widths).toEqual([60, 60, 60, 60])
  await askAndWait("Redraw", draw(90))
  await expect.poll(widths).toEqual([90, 90, 90, 90])
})
