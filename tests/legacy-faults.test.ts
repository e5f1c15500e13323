/** Processes are killed on the legacy chat page. Each message is answered, or can be sent again, and is shown once. */

import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { TestControl } from "../gateway/testing/control/test-control.ts"
import { ask } from "./ask.ts"
import { killProcesses } from "./kill-processes.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-legacy-faults-"))
const controlFile = join(home, "control.json")
const control = (content: TestControl) => writeFileSync(controlFile, JSON.stringify(content))
const start = () => startApplication(home, { BRANTLIX_TEST_CONTROL: controlFile })

let application: RunningApplication

beforeAll(async () => {
  mkdirSync(join(home, ".config/tessro"), { recursive: true })
  writeFileSync(join(home, ".config/tessro/settings.json"), JSON.stringify({ chatRuntime: "legacy" }))
  application = await start()
})
afterAll(() => application?.quit())

const soon = <T>(look: () => Promise<T> | T) => expect.poll(look, { timeout: 30_000 })
const find = (testId: string) => application.page.getByTestId(testId)
const shown = () => find("chat-scroll-container").innerText()
const listed = (prompt: string) => find("session-history").getByText(prompt)
const reply = "Here is the answer."
let promptCount = 0

async function attachFile(): Promise<void> {
  await soon(() => find("chat-composer-input").isEnabled()).toBe(true)
  await find("chat-composer-input").evaluate(input => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(["%PDF-1.4"], "report.pdf", { type: "application/pdf" }))
    input.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
  })
  await find("chat-composer").getByText("report.pdf").waitFor()
  await soon(() => find("chat-composer").locator("[aria-busy]").count()).toBe(0)
}

async function restart(): Promise<void> {
  await application.end()
  application = await start()
}

const moments: Record<string, { content: TestControl; isThere: () => Promise<unknown> }> = {
  "before the gateway has taken a message": {
    content: { methods: { "chat.send": { delayMs: 600_000 } } },
    isThere: async () => {},
  },
  "before the first word of a reply": {
    content: { turns: [[{ stall: true }]] },
    isThere: () => soon(() => find("chat-admission-state").innerText()).toBe("Running"),
  },
  "in the middle of a reply": {
    content: { turns: [[{ text: "It begins. " }, { stall: true }]] },
    isThere: () => soon(shown).toContain("It begins."),
  },
}

test.each([
  ["the gateway is killed", "before the gateway has taken a message", "answered by itself"],
  ["the gateway is killed", "before the first word of a reply", "sent again"],
  ["the gateway is killed", "in the middle of a reply", "sent again"],
  ["everything is killed", "before the gateway has taken a message", "sent again"],
  ["everything is killed", "before the first word of a reply", "sent again"],
  ["everything is killed", "in the middle of a reply", "sent again"],
  ["the user quits", "before the gateway has taken a message", "sent again"],
] as const)("when %s %s, the message is %s, and shown once", async (event, moment, outcome) => {
  const prompt = `Question ${++promptCount}?`
  const { content, isThere } = moments[moment]!
  control(content)
  await find("sidebar-new-chat").click()
  await attachFile()
  await ask(application.page, prompt)
  await isThere()
  if (event === "the user quits") await application.end()
  else killProcesses(home, event === "the gateway is killed" ? "the gateway" : "everything")
  control({ turns: [[{ text: reply }]] })
  if (event !== "the gateway is killed") {
    await restart()
    await listed(prompt).click()
  }
  if (outcome === "sent again") await find("chat-message-failed").getByRole("button").click()

  const isWhole = async () => {
    await soon(async () => {
      const text = await shown()
      return [prompt, "report.pdf", reply].map(part => text.split(part).length - 1)
    }).toEqual([1, 1, 1])
    await soon(() => find("chat-message-failed").count()).toBe(0)
  }
  await isWhole()
  await application.page.reload()
  await listed(prompt).click()
  await isWhole()
})

test("killing everything right after Enter leaves the message in the composer or in its chat", async () => {
  const prompt = "Does it get lost?"
  await find("sidebar-new-chat").click()
  await find("chat-composer-input").fill(prompt)
  await find("chat-composer-input").press("Enter")
  killProcesses(home)
  await restart()
  await soon(() => find("chat-composer-input").isEnabled()).toBe(true)
  await find("session-history").waitFor()
  const isInInput = (await find("chat-composer-input").inputValue()) === prompt
  await soon(() => listed(prompt).count()).toBe(isInInput ? 0 : 1)
})
