/** The legacy chat page, which communicates with the gateway directly. */

import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import type { Messenger } from "../gateway/testing/services/messenger.ts"
import { startTelegram } from "../gateway/testing/services/telegram.ts"
import { ask } from "./ask.ts"
import { killProcesses } from "./kill-processes.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-legacy-chat-"))
const control = join(home, "control.json")
const start = () => startApplication(home, { ...telegram.env, BRANTLIX_TEST_CONTROL: control })

let telegram: Messenger
let application: RunningApplication

function write(path: string, content: object): void {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(content))
}

beforeAll(async () => {
  telegram = await startTelegram()
  write(".brantlix/brantlix.json", { channels: { telegram: { ...telegram.account, allowFrom: ["42"] } } })
  write(".config/tessro/settings.json", { chatRuntime: "legacy" })
  application = await start()
})
afterAll(async () => {
  await application?.quit()
  telegram?.close()
})

const play = (...turns: ScriptStep[][]) => writeFileSync(control, JSON.stringify({ turns }))
/** In one paragraph, so that all of it stays in the page. */
const count = (name: string, length: number): ScriptStep => ({
  repeat: length,
  steps: [{ text: `${name} {n}, `, waitMs: 30 }],
})
const soon = <T>(look: () => Promise<T> | T) => expect.poll(look, { timeout: 30_000 })
const find = (testId: string) => application.page.getByTestId(testId)
const shown = () => find("chat-scroll-container").innerText()
const timesShown = async (text: string) => (await shown()).split(text).length - 1
const hasEnded = () =>
  soon(() => application.page.getByRole("button", { name: "Stop" }).isVisible()).toBe(false)

test("a reply is streamed, and after a restart it and its tool calls are shown once", async () => {
  const look = { tool: { name: "list", input: { path: "." } } }
  play([{ text: "I look first." }, look, count("Row", 60), { text: "that was all." }])
  await ask(application.page, "What is here?")
  await soon(shown).toContain("Row 5,")
  expect(await shown()).not.toContain("that was all.")
  await soon(shown).toContain("that was all.")
  await hasEnded()
  const isWhole = async () => {
    await soon(() => timesShown("What is here?")).toBe(1)
    await soon(() => timesShown("Row 60,")).toBe(1)
    expect(await timesShown("Row 1,")).toBe(1)
    expect(await shown()).not.toContain("Working directory")
    await application.page.getByRole("button", { name: /tool call/ }).click()
    await soon(() => timesShown("I look first.")).toBe(1)
    expect(await find("chat-scroll-container").getByText("list", { exact: true }).count()).toBe(1)
  }
  await isWhole()
  await application.end()
  application = await start()
  await find("session-history").getByText("What is here?").click()
  await isWhole()
})

test("a reply that reaches the output limit continues where it was truncated", async () => {
  await find("sidebar-new-chat").click()
  play([count("Piece", 30), { text: "and the ne" }, { stop: "length" }, count("xt", 30), { text: "end." }])
  await ask(application.page, "Tell me all")
  const paragraph = find("chat-scroll-container").locator("p", { hasText: "and the next 1, xt 2," })
  await soon(() => paragraph.innerText()).toMatch(/^Piece 1, .* xt 30, end\.$/)
  await hasEnded()
  expect(await find("chat-scroll-container").getByText("process message").count()).toBe(0)
  await application.page.reload()
  await soon(() => paragraph.innerText()).toMatch(/^Piece 1, .* xt 30, end\.$/)
})

test("killing the gateway during a reply neither loses nor repeats messages, even a queued one", async () => {
  await find("sidebar-new-chat").click()
  play([count("Line", 300)])
  await ask(application.page, "First question")
  await soon(shown).toContain("Line 9,")
  await ask(application.page, "Second question")
  await soon(() => find("chat-admission-state").innerText()).toBe("Waiting for the previous task to finish")
  const soFar = await shown()
  expect(soFar.indexOf("Line 9,")).toBeLessThan(soFar.indexOf("Second question"))
  await soon(shown).toContain("Line 30,")

  play([{ text: "Here I am again." }])
  killProcesses(home, "the gateway")
  await soon(() => find("chat-admission-state").innerText()).toBe("Stopped because Gateway restarted")
  await hasEnded()
  await ask(application.page, "Third question")
  await soon(shown).toContain("Here I am again.")
  await hasEnded()
  for (const text of ["First question", "Line 1,", "Line 20,", "Second question", "Third question"]) {
    expect([text, await timesShown(text)]).toEqual([text, 1])
  }
})

async function attachFiles(): Promise<void> {
  await soon(() => find("chat-composer-input").isEnabled()).toBe(true)
  await find("chat-composer-input").evaluate(input => {
    const image = "<svg xmlns='http://www.w3.org/2000/svg' width='60' height='40'/>"
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([image], "map.svg", { type: "image/svg+xml" }))
    clipboardData.items.add(new File(["%PDF-1.4"], "report.pdf", { type: "application/pdf" }))
    input.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
  })
  await find("chat-composer").getByText("report.pdf").waitFor()
  await soon(() => find("chat-composer").locator("[aria-busy]").count()).toBe(0)
}

async function openOn(runtime: "ACP" | "Legacy", chat: string): Promise<void> {
  await application.page.getByRole("link", { name: "Settings" }).click()
  await application.page.getByRole("radio", { name: runtime }).click()
  await find("session-history").getByText(chat).click()
}

test("each attachment and each file that the agent wrote is shown once, a missing file never", async () => {
  await find("sidebar-new-chat").click()
  const file = { tool: { name: "write", input: { path: "notes.md", content: "Hello" } } }
  const notes = join(home, ".brantlix/workspace/notes.md")
  play([file, count("Part", 40), { text: `that is ${notes}, not /gone/nothing.pdf.` }])
  await attachFiles()
  const cards = () => find("chat-scroll-container").getByRole("button", { name: /\.(svg|pdf|md)/ })
  const isOnce = () =>
    soon(async () => (await cards().allTextContents()).map(text => /\w+\.(pdf|md)|$/.exec(text)![0])).toEqual(
      ["", "report.pdf", "notes.md"],
    )
  await ask(application.page, "What are these?")
  await soon(shown).toContain("Part 9,")
  await isOnce()
  await soon(shown).toContain("that is")
  await hasEnded()
  await isOnce()
  await application.end()
  application = await start()
  await find("session-history").getByText("What are these?").click()
  await isOnce()
})

test("attachments sent on one chat page are shown on the other one", async () => {
  const sent = () => Promise.all([timesShown("report.pdf"), timesShown("[")])
  await openOn("ACP", "What are these?")
  await soon(sent).toEqual([1, 0])
  play([{ text: "The same." }])
  await attachFiles()
  await ask(application.page, "And these?")
  await soon(shown).toContain("The same.")
  await hasEnded()
  await openOn("Legacy", "What are these?")
  await soon(shown).toContain("The same.")
  await soon(sent).toEqual([2, 0])
  await soon(() => find("chat-scroll-container").locator("img").count()).toBe(2)
})

test("a messenger's conversation is streamed on the legacy page, and complete on the ACP page", async () => {
  play([{ text: "Hello, you." }])
  telegram.sendToBot("42", "Good morning")
  await find("session-history").getByText("Good morning").click()
  await soon(shown).toContain("Hello, you.")
  play([count("Word", 60)])
  telegram.sendToBot("42", "How many words?")
  await soon(shown).toContain("Word 5,")
  const soFar = await shown()
  expect(soFar).not.toContain("Word 60,")
  expect(soFar.indexOf("How many words?")).toBeGreaterThan(0)
  expect(soFar.indexOf("How many words?")).toBeLessThan(soFar.indexOf("Word 5,"))
  await soon(() => timesShown("Word 60,")).toBe(1)

  await openOn("ACP", "Good morning")
  await soon(() => timesShown("Word 60,")).toBe(1)
  play([{ text: "Good night." }])
  telegram.sendToBot("42", "Enough")
  await soon(() => timesShown("Good night.")).toBe(1)
  for (const text of ["Good morning", "How many words?", "Word 1,", "Enough"]) {
    expect([text, await timesShown(text)]).toEqual([text, 1])
  }
})
