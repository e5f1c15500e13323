/** Processes are killed during a reply. The page and the transcript must contain every word once. */

import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { ask } from "./ask.ts"
import { killProcesses, type ProcessName } from "./kill-processes.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-chat-faults-"))
const control = join(home, "control.json")
const start = () => startApplication(home, { BRANTLIX_TEST_CONTROL: control })

let application: RunningApplication

beforeAll(async () => {
  application = await start()
})
afterAll(() => application?.quit())

const play = (...turn: ScriptStep[]) => writeFileSync(control, JSON.stringify({ turns: [turn] }))
const soon = <T>(look: () => Promise<T> | T) => expect.poll(look, { timeout: 30_000 })
const find = (testId: string) => application.page.getByTestId(testId)
const shown = () => find("acp-chat-timeline").innerText()
const numbersIn = (text: string) => [...text.matchAll(/Line (\d+)/g)].map(([, number]) => Number(number))
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/** Returns the transcript of the chat that began with the prompt. */
function transcriptOf(prompt: string): string {
  const folder = join(home, ".brantlix/agents/main/sessions")
  const texts = readdirSync(folder)
    .filter(name => name.endsWith(".jsonl"))
    .map(name => readFileSync(join(folder, name), "utf8"))
  return texts.find(text => text.includes(prompt)) ?? ""
}

const kill = (name: ProcessName) => killProcesses(home, name)

test.each(["the gateway", "the agent's process", "everything"] as const)(
  "no text is lost or repeated when %s is killed during a reply",
  async name => {
    const prompt = `What if ${name} ends?`
    await find("sidebar-new-chat").click()
    // In one paragraph: of a long reply, the page only contains what is near the view.
    play({ repeat: 60, steps: [{ text: "Line {n}, ", waitMs: 30 }] }, { text: "The end." })
    await ask(application.page, prompt)
    await soon(async () => numbersIn(await shown()).length).toBeGreaterThan(10)
    // The new gateway would start the old script from its beginning.
    play({ text: "The end." })
    const before = numbersIn(await shown())
    kill(name)
    if (name === "everything") {
      await application.end()
      application = await start()
      await find("session-history").getByText(prompt).click()
      await soon(async () => numbersIn(await shown())).toEqual(expect.arrayContaining(before))
      await find("acp-prompt-failed").getByRole("button").click()
    }
    await soon(shown).toContain("The end.")
    const numbers = numbersIn(await shown())
    expect(numbers).toEqual(upTo(numbers.length))
    expect(numbers.length).toBeGreaterThanOrEqual(before.length)
    await soon(() => numbersIn(transcriptOf(prompt))).toEqual(numbers)
    expect(await find("acp-assistant-message").locator("p").count()).toBe(1)
  },
)

test.each(["the gateway", "the agent's process"] as const)(
  "a prompt is answered exactly once when %s is killed right after it was sent",
  async name => {
    const prompt = `And if ${name} never hears of it?`
    await find("sidebar-new-chat").click()
    // Waits first: a reply that is interrupted at its last word would be written again.
    play({ waitMs: 300 }, { text: "Here is the answer." })
    await ask(application.page, prompt)
    kill(name)
    await soon(shown).toContain("Here is the answer.")
    await soon(() => application.page.getByRole("button", { name: "Stop" }).isVisible()).toBe(false)
    expect((await shown()).split("Here is the answer.")).toHaveLength(2)
    expect(transcriptOf(prompt).split("Here is the answer.")).toHaveLength(2)
    expect((await shown()).split(prompt)).toHaveLength(2)
  },
)

test("while the gateway restarts, Stop doesn't stop the chat that was open before", async () => {
  play({ repeat: 60, steps: [{ text: "Line {n}, ", waitMs: 50 }] }, { text: "The end." })
  for (const prompt of ["The first one?", "The second one?"]) {
    await find("sidebar-new-chat").click()
    await ask(application.page, prompt)
    await soon(shown).toContain("Line 5")
  }
  kill("the gateway")
  await find("session-history").getByText("The first one?").click()
  await application.page.getByRole("button", { name: "Stop" }).click()
  await find("session-history").getByText("The second one?").click()
  await soon(shown).toContain("The end.")
})
