/** Several agents in the chat, with the gateway's state in a folder of its own. */

import { existsSync, mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { ask, lastReply } from "./ask.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

let application: RunningApplication
let page: Page
const lines = Array.from({ length: 20 }, (_, line) => `Line ${line + 1}.\n\n`)
const commonReply = { events: [...completion.text("The common model."), completion.end()] }
const common = await startProvider(commonReply)
const own = await startProvider({ events: [...completion.text(...lines), completion.end()], pauseMs: 100 })

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), "tessro-agents-"))
  application = await startApplication(home, { BRANTLIX_STATE_DIR: join(home, "state") })
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  common.close()
  own.close()
})

const card = (name: string) => page.getByRole("article", { name })
const button = (name: string) => page.getByRole("button", { name })
const toast = (text: string) => page.locator("[data-sonner-toast]").getByText(text).first().waitFor()

/** Does something on the agents page, and returns to the chat. */
async function onAgentsPage(work: () => Promise<void>) {
  await page.getByTestId("sidebar-nav-agents").click()
  await work()
  await page.goBack()
}

const changeModel = (name: string, change: () => Promise<void>) =>
  onAgentsPage(async () => {
    await card(name).hover()
    await card(name).getByRole("button", { name: "Settings" }).click()
    await page.getByTestId("agent-model-button").click()
    const dialog = page.getByTestId("agent-model-dialog")
    await change()
    await dialog.getByRole("button", { name: "Save" }).click()
    await dialog.waitFor({ state: "detached" })
    await page.keyboard.press("Escape")
  })

test("an agent replies with its own model until that is reset to the default one", async () => {
  await useModelAt(page, "own", own.url, "sk-own")
  await useModelAt(page, "common", common.url, "sk-common")
  await onAgentsPage(async () => {
    await page.getByTestId("agents-add-button").click()
    await page.keyboard.type("Research")
    await page.keyboard.press("Enter")
    await toast("Agent created")
  })
  await changeModel("Research", async () => {
    await page.getByLabel("Provider").click()
    await page.getByRole("option", { name: "own" }).click()
  })
  await toast("Agent model updated")
  await ask(page, "Who speaks?")
  await expect.poll(() => lastReply(page)).toContain("The common model.")

  await button("Choose agent").click()
  await page.getByRole("menuitemcheckbox", { name: /Research/ }).click()
  await ask(page, "And you?")
  await expect.poll(() => lastReply(page)).toContain("Line 1.")
  await changeModel("Research", () => button("Use default model").click())
  await toast("Agent model reset to default")
  await expect.poll(() => lastReply(page)).toContain("Line 20.")
  await ask(page, "And now?")
  await expect.poll(() => lastReply(page)).toContain("The common model.")
})

test("deleting an agent closes its open chat, and removes its folder for good", async () => {
  common.play({ events: completion.text("Working on it."), end: "hang" }, commonReply)
  await ask(page, "Write a long report")
  await expect.poll(() => lastReply(page)).toContain("Working on it.")
  const folder = join(application.home, "state/agents/research")
  expect(existsSync(folder)).toBe(true)

  await onAgentsPage(async () => {
    await card("Research").hover()
    await card("Research").getByRole("button", { name: "Delete Agent" }).click()
    await page.getByTestId("confirm-dialog-confirm-button").click()
    await toast("Agent deleted")
    expect(await card("Research").count()).toBe(0)
  })
  await page.getByTestId("acp-user-message").getByText("Who speaks?").waitFor()
  expect(await page.getByTestId("session-history").innerText()).not.toContain("And you?")
  await ask(page, "Who is left?")
  await page.getByText("Who is left?").first().waitFor()
  await expect.poll(() => lastReply(page)).toContain("The common model.")
  expect(existsSync(folder)).toBe(false)
})
