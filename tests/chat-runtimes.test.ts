/** From one chat page to the other, in a chat that is longer than one response of the gateway. */

import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { longChat } from "../renderer/dev/sample-chats.ts"
import { copiedText } from "./copied-text.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { writeChats } from "./write-chats.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-chat-runtimes-"))
let application: RunningApplication

beforeAll(async () => {
  writeChats(home, longChat("agent:main:long", 600))
  const control = join(home, "control.json")
  writeFileSync(control, JSON.stringify({ turns: [[{ error: { message: "The key was refused" } }]] }))
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
})
afterAll(() => application?.quit())

const soon = <T>(look: () => Promise<T>) => expect.poll(look, { timeout: 30_000 })
const find = (testId: string) => application.page.getByTestId(testId)
const shown = () => find("chat-scroll-column").innerText()
const loadedCode = () =>
  application.page.evaluate(() =>
    performance
      .getEntriesByType("resource")
      .map(({ name }) => name)
      .join(),
  )

/** Copies the chat, and returns which of its parts the copy contains. */
async function copyAll(): Promise<number[]> {
  const { page } = application
  await find("chat-scroll-column").getByText("That was part 98.").last().click()
  await page.keyboard.press("Control+a")
  const text = await copiedText(page)
  const parts = [...text.matchAll(/That was part (\d+)\./g)].map(([, part]) => Number(part))
  return [...new Set(parts)]
}

const partsFrom = (first: number) => Array.from({ length: 99 - first }, (_, index) => first + index)

test("copying everything includes the messages out of view, which are unmounted afterwards", async () => {
  await find("acp-chat-timeline").waitFor()
  expect(await copyAll()).toEqual(partsFrom(1))
  expect(await find("acp-chat-timeline").locator("[data-row]").count()).toBeLessThan(40)
})

test("a failed prompt offers the legacy chat page, which shows the same chat", async () => {
  await find("acp-chat-timeline").waitFor()
  expect(await loadedCode()).not.toContain("legacy-chat-page")
  await find("chat-composer-input").fill("Is anybody there?")
  await application.page.keyboard.press("Enter")
  await find("acp-error-banner").getByRole("button", { name: "Legacy" }).click()
  await soon(shown).toContain("Is anybody there?")
  expect(await shown()).toContain("That was part 98.")
  expect(await shown()).not.toContain("Working directory")
})

test("copying a partly loaded chat copies all loaded messages, and says that there are more", async () => {
  const parts = await copyAll()
  expect(parts[0]).toBeGreaterThan(1)
  expect(parts).toEqual(partsFrom(parts[0]!))
  await application.page.getByText("Copied from the first loaded message on.").waitFor()
})

test("loading earlier messages doesn't move the messages in view", async () => {
  const { page } = application
  const view = find("chat-scroll-container")
  await view.hover()
  await soon(async () => {
    await page.mouse.wheel(0, -50_000)
    return view.evaluate(element => element.scrollTop)
  }).toBe(0)
  // The list knows the height of a new row only after a frame.
  await view.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
  const row = view.locator("[data-row]").first()
  const key = await row.getAttribute("data-message-key")
  const top = async () =>
    Math.round((await view.locator(`[data-message-key="${key}"]`).boundingBox())?.y ?? 0)
  const before = await top()
  await find("chat-load-more-history").click()
  await soon(() => view.evaluate(element => element.scrollTop)).toBeGreaterThan(1000)
  await soon(top).toBe(before)
})

test("the settings switch back to the ACP chat page, which shows the same chat", async () => {
  const { page } = application
  await page.getByRole("link", { name: "Settings" }).click()
  await find("settings-chat-runtime-acp").click()
  await page.goBack()
  await find("acp-chat-timeline").waitFor()
  await soon(shown).toContain("That was part 98.")
})
