import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/agents"))
  await page.setViewportSize({ width: 900, height: 600 })
  // After ten seconds, a check for updates would remove the toast that a test expects.
  const settings = JSON.stringify({ language: "ru", devModeUnlocked: true, autoCheckUpdate: false })
  await page.evaluate(`localStorage.setItem("fake-bridge-settings", ${JSON.stringify(settings)})`)
  await page.reload()
})
afterAll(() => close?.())

/** Returns the elements that scroll sideways, and the page if it scrolls beside its content. */
const tooLarge = () =>
  page.getByTestId("main-content").evaluate(main =>
    [main, ...main.querySelectorAll("*")]
      .filter(element => /auto|scroll/.test(getComputedStyle(element).overflowX))
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
      .concat(main.scrollHeight > main.clientHeight ? main : [])
      .map(element => element.className),
  )

test.each([
  ["agents", "agents-page"],
  ["channels", "channels-page"],
  ["skills", "skills-page"],
  ["knowledge", "knowledge-page"],
  ["cron", "cron-page"],
  ["models", "billing-allocation-section"],
  ["settings", "updates-card"],
  ["image-generation", "image-generation-save"],
  ["dreams", "dreams-page"],
])("the %s page fits into a small window, even with long translations", async (name, content) => {
  await page.getByTestId(`sidebar-nav-${name}`).click()
  await page.getByTestId(content).waitFor()
  expect(await tooLarge()).toEqual([])
})

test("the toast of an update has room for all of its buttons, even with long translations", async () => {
  const status = { status: "downloaded", info: { version: "0.3.0" } }
  await page.evaluate(`sendHostEvent("update:status-changed", ${JSON.stringify(status)})`)
  const toast = page.getByRole("status").filter({ hasText: "Перезапустить" })
  await toast.waitFor()
  const outside = await toast.evaluate(card =>
    [...card.querySelectorAll("button")]
      .filter(button => button.getBoundingClientRect().left < card.getBoundingClientRect().left)
      .map(button => button.textContent),
  )
  expect(outside).toEqual([])
})
