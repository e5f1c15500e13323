import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { gatewayFiles, longChat } from "../renderer/dev/transcripts.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

/** From one chat page to the other, in a chat that is longer than what the gateway hands out at once. */

const home = mkdtempSync(join(tmpdir(), "tessro-chat-runtimes-"))
let application: RunningApplication

function write(path: string, text: string): void {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}

beforeAll(async () => {
  const chat = longChat("agent:main:long", 600)
  for (const { path, text } of gatewayFiles([chat])) write(join(".brantlix", path), text)
  const turns = [[{ error: { message: "The key was refused" } }]]
  write("control.json", JSON.stringify({ turns }))
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: join(home, "control.json") })
})
afterAll(() => application?.quit())
afterEach(({ task }) => {
  if (task.result?.state === "fail") console.log(application.log())
})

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

test("a prompt that fails offers the other page, which shows the same chat", async () => {
  await find("acp-chat-timeline").waitFor()
  expect(await loadedCode()).not.toContain("legacy-chat-page")
  await find("chat-composer-input").fill("Is anybody there?")
  await application.page.keyboard.press("Enter")
  await find("acp-error-banner").getByRole("button", { name: "Legacy" }).click()
  await soon(shown).toContain("Is anybody there?")
  expect(await shown()).toContain("That was part 98.")
  expect(await shown()).not.toContain("Working directory")
})

test("earlier messages come above the line that is being read", async () => {
  const { page } = application
  const view = find("chat-scroll-container")
  await view.hover()
  await soon(async () => {
    await page.mouse.wheel(0, -50_000)
    return view.evaluate(element => element.scrollTop)
  }).toBe(0)
  const question = view.locator("[data-row]").first()
  const key = await question.getAttribute("data-message-key")
  const top = async () =>
    Math.round((await view.locator(`[data-message-key="${key}"]`).boundingBox())?.y ?? 0)
  const before = await top()
  await find("chat-load-more-history").click()
  await soon(() => view.evaluate(element => element.scrollTop)).toBeGreaterThan(1000)
  await soon(top).toBe(before)
})

test("the settings lead back", async () => {
  const { page } = application
  await page.getByRole("link", { name: "Settings" }).click()
  await find("settings-chat-runtime-acp").click()
  await page.goBack()
  await find("acp-chat-timeline").waitFor()
  await soon(shown).toContain("That was part 98.")
})
