/** What was unfinished when the application ended is still there after the next starts. */

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { ask } from "./ask.ts"
import { dropFiles } from "./drop-files.ts"
import { killProcesses } from "./kill-processes.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-unfinished-"))
const control = join(home, "control.json")
const vault = join(home, ".brantlix/knowledge")
let application: RunningApplication

const play = (...turn: ScriptStep[]) => writeFileSync(control, JSON.stringify({ turns: [turn] }))
const start = async () => {
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
}
const find = (testId: string) => application.page.getByTestId(testId)
const button = (name: string) => application.page.getByRole("button", { name, exact: true })
const editor = () => application.page.getByRole("textbox", { name: "Edit" })
const capture = () => find("knowledge-capture-panel")
const failure = () => find("acp-prompt-failed")

const openChat = () => find("session-history").getByText("What does it cost?").click()

beforeAll(async () => {
  mkdirSync(vault, { recursive: true })
  for (const name of ["Prices", "Rooms"]) writeFileSync(join(vault, `${name}.md`), name)
  writeFileSync(join(home, "list.csv"), "a,b\n")
  await start()
})
afterAll(() => application?.quit())

test("an unanswered prompt with a file is marked as failed after a crash", async () => {
  play({ stall: true })
  await dropFiles(find("chat-composer"), join(home, "list.csv"))
  await expect.poll(() => find("chat-composer").getByText("list.csv").count()).toBe(1)
  await ask(application.page, "What does it cost?")
  await find("acp-chat-timeline").getByText("list.csv", { exact: true }).waitFor()
  killProcesses(home)
  await application.end()
  await start()
  await openChat()
  await failure().waitFor()
})

test("unsaved text in the note editor and the capture form survives a restart", async () => {
  await find("sidebar-nav-knowledge").click()
  await find("knowledge-file").filter({ hasText: "Prices" }).click()
  await application.page.getByRole("heading", { name: "Prices", level: 2 }).waitFor()
  await button("Edit").click()
  await editor().fill("Prices of 2027")
  await button("Capture").click()
  await capture().getByPlaceholder("Title").fill("Lamp")
  await capture().locator("textarea").fill("Buy one")
  await dropFiles(capture(), join(home, "list.csv"))
  await capture().getByText("list.csv").waitFor()
  await application.end()
  await start()

  await find("sidebar-nav-knowledge").click()
  await expect.poll(() => editor().inputValue()).toBe("Prices of 2027")
  await button("Save").click()
  await expect.poll(() => readFileSync(join(vault, "Prices.md"), "utf8")).toBe("Prices of 2027")
  await button("Save to Knowledge").click()
  await application.page.getByRole("heading", { name: "Lamp", level: 2 }).waitFor()
  const note = readFileSync(join(vault, "未分类/Lamp.md"), "utf8")
  expect(note).toBe("# Lamp\n\nBuy one\n\n## list.csv\n\na,b\n")
})

test("the failed prompt and its file can still be sent again after another restart", async () => {
  play({ text: "It costs 4." })
  await openChat()
  await failure().getByRole("button", { name: "Retry" }).click()
  await find("acp-assistant-message").getByText("It costs 4.").waitFor()
  await find("acp-chat-timeline").getByText("list.csv", { exact: true }).waitFor()
})
