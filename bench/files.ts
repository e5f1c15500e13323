import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { startApplication } from "../tests/start-application.ts"
import { spread } from "./measure/compare.ts"
import { describeLongestTask, watchPage } from "./measure/smoothness.ts"

export const name = "Files beside the chat"

const runs = 5
const sizes = { "20 KB": 20_000, "2 MB": 2_000_000 }

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const workspace = join(home, ".brantlix/workspace")
  const control = join(home, "control.json")
  mkdirSync(workspace, { recursive: true })
  for (const [size, length] of Object.entries(sizes)) {
    for (let run = 0; run < runs; run++)
      writeFileSync(join(workspace, `${size} ${run}.ts`), code(length, run))
  }
  writeFileSync(join(workspace, "changed.ts"), code(sizes["2 MB"], 0))
  writeFileSync(control, JSON.stringify({ turns: [[changeEverything(), { text: "Done." }]] }))

  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const lines: string[] = []
  try {
    await page.getByRole("button", { name: "Workspace", exact: true }).click({ timeout: 60_000 })
    await page.getByRole("treeitem", { name: "changed.ts" }).waitFor()
    // The first text also loads the editor.
    lines.push(await measure(page, "the first text of all", [() => openFile(page, "changed.ts")]))
    for (const size of Object.keys(sizes)) {
      const clicks = Array.from({ length: runs }, (_, run) => () => openFile(page, `${size} ${run}.ts`))
      lines.push(await measure(page, `from the click to ${size} of text`, clicks))
    }
    await page.getByTestId("chat-composer-input").fill("Change it")
    await page.keyboard.press("Enter")
    await page.getByText("Done.", { exact: true }).waitFor({ timeout: 60_000 })
    lines.push(await measure(page, "a diff of two texts of 2 MB", [() => openChanges(page)]))
  } finally {
    await application.quit()
  }
  return lines.join("\n")
}

/** Returns a text in which no two lines are the same. */
function code(length: number, seed: number): string {
  let text = `export const file = ${seed}\n`
  for (let line = 0; text.length < length; line++) {
    text += `export const value${line} = compute(${seed}, "${line * 7919}") // Line ${line}\n`
  }
  return text
}

/** Changes blocks of 1,000 lines: the edit tool searches with a regular expression, which fails with a text of 2 MB. */
function changeEverything(): ScriptStep {
  const lines = code(sizes["2 MB"], 0).split(/(?<=\n)/)
  const edits = []
  for (let start = 0; start < lines.length; start += 1000) {
    const oldText = lines.slice(start, start + 1000).join("")
    edits.push({ oldText, newText: oldText.replace(/Line (\d*)5\n/g, "Changed $1\n") })
  }
  return { tool: { name: "edit", input: { path: "changed.ts", edits } } }
}

async function measure(page: Page, what: string, works: (() => Promise<number>)[]): Promise<string> {
  const times: number[] = []
  let longest = 0
  for (const work of works) {
    const { longestTask } = await watchPage(page, async () => times.push(await work()))
    longest = Math.max(longest, longestTask)
  }
  return `${what}: ${spread(times)} ms, ${describeLongestTask(longest)}`
}

/** Returns the milliseconds from the click until the text is on the screen. */
const openFile = (page: Page, name: string) =>
  page.evaluate(timeUntilDrawn, { press: `[role=treeitem][title="${name}"]`, drawn: ".cm-content .cm-line" })

const openChanges = (page: Page) =>
  page.evaluate(timeUntilDrawn, { press: "[role=tab]", drawn: ".tessro-diff-editor .cm-line" })

/** Runs in the page. */
async function timeUntilDrawn({ press, drawn }: { press: string; drawn: string }): Promise<number> {
  const before = document.querySelector(drawn)
  const begun = performance.now()
  document.querySelector<HTMLElement>(press)!.click()
  const isDrawn = () => {
    const line = document.querySelector(drawn)
    return line && line !== before && line.textContent
  }
  while (!isDrawn()) await new Promise(requestAnimationFrame)
  // Waits until that frame has been painted.
  await new Promise(requestAnimationFrame)
  return performance.now() - begun
}
