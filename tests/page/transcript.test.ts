import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/chat-states.html?state=long-answer&theme=light&language=en"))
})
afterAll(() => close?.())

test("the end of the conversation stays in view while the message field grows", async () => {
  const view = page.getByTestId("chat-scroll-container")
  const belowView = () =>
    view.evaluate(element => element.scrollHeight - element.clientHeight - element.scrollTop)
  const height = async () => (await view.boundingBox())!.height
  await page.getByText("Took 42 sec").waitFor()
  await expect.poll(belowView).toBeLessThan(2)
  const before = await height()
  await page.getByTestId("chat-composer-input").fill("A line\n".repeat(8))
  await expect.poll(height).toBeLessThan(before - 50)
  await expect.poll(belowView).toBeLessThan(2)
})

test("the mouse wheel still scrolls the chat when the scroll button is under the pointer", async () => {
  const view = page.getByTestId("chat-scroll-container")
  const place = () => view.evaluate(element => element.scrollTop)
  await page.getByTestId("chat-composer-input").fill("")
  await view.hover()
  await page.mouse.wheel(0, -300)
  const button = page.getByTestId("chat-scroll-to-latest")
  await button.hover()
  const before = await place()
  await page.mouse.wheel(0, -100)
  await expect.poll(place).toBeLessThan(before - 50)
  await page.mouse.wheel(0, 5000)
  await button.waitFor({ state: "detached" })
})
