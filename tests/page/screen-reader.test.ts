/** What users of a screen reader need. */

import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/?words=60&step=20&items=60"))
  // Records what is added to the page's live region, which a screen reader reads out.
  await page.addInitScript(`{
    globalThis.announcements = []
    const { attachShadow } = Element.prototype
    Element.prototype.attachShadow = function (options) {
      const root = attachShadow.call(this, options)
      const listen = changes => announcements.push(...changes.flatMap(change => [...change.addedNodes].map(node => node.textContent)))
      if (this.ariaLive === "polite") new MutationObserver(listen).observe(root, { childList: true })
      return root
    }
  }`)
})
afterAll(() => close?.())

beforeEach(async () => {
  await page.reload()
  await page.getByTestId("acp-chat-timeline").waitFor()
})

const announcements = () => page.evaluate<string[]>("announcements")
const headings = (name: string) => page.getByTestId("acp-chat-timeline").getByRole("heading", { name })
const focused = () => page.locator(":focus")

test("the agent's question and the end of its reply are announced, and nothing between them", async () => {
  await expect.poll(announcements).toHaveLength(1)
  const title = await announcements()
  await page.getByTestId("chat-composer-input").fill("Deploy it")
  await page.keyboard.press("Enter")
  const question = 'Permission: Run "npm run deploy:preview"?'
  await expect.poll(announcements).toEqual([...title, question])
  await page.waitForTimeout(600)
  await page.getByRole("button", { name: "Allow once" }).click()
  await expect.poll(announcements, { timeout: 10_000 }).toEqual([...title, question, "Tessro has finished"])
})

test("a dialog's title and question are announced", async () => {
  await page.getByRole("button", { name: "Delete: " }).first().press("Enter")
  await page.getByRole("dialog").waitFor()
  const question = await page.getByRole("dialog").getByRole("paragraph").first().innerText()
  await expect.poll(announcements).toContain(`Confirm. ${question}`)
  await page.keyboard.press("Escape")
})

test("the Earlier messages button leads to the first message, and leaves none out", async () => {
  const earlier = page.getByRole("button", { name: "Earlier messages" })
  await earlier.waitFor()
  while (await earlier.count()) {
    const before = await headings("You").count()
    await earlier.press("Enter")
    await expect.poll(() => focused().getAttribute("data-row")).toBeTruthy()
    expect(await headings("You").count()).toBeGreaterThanOrEqual(before)
  }
  await page.getByRole("button", { name: "Question directory" }).click()
  const prompts = page.getByTestId("chat-question-directory").getByRole("button")
  expect(await headings("You").count()).toBe(await prompts.count())
})

test("choosing a prompt in the directory focuses it in the chat", async () => {
  await page.getByRole("button", { name: "Question directory" }).click()
  const entry = page.getByTestId("chat-question-directory").getByRole("button").first()
  // `innerText` is empty before the first frame.
  const text = await entry.textContent()
  await entry.press("Enter")
  await expect.poll(() => focused().innerText()).toBe(text)
})
