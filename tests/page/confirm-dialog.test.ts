import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("widgets.html"))
})
afterAll(() => close?.())

const button = (name: string) => page.getByRole("button", { name, exact: true })
const dialog = () => page.getByRole("dialog")
const focused = () => page.locator(":focus").textContent()

/** Dispatches an event in the page, and waits for the next frame. */
const dispatch = (event: string) =>
  page.evaluate(`dispatchEvent(new Event("${event}")), new Promise(requestAnimationFrame)`)

async function open(name: string) {
  await button(name).focus()
  await page.keyboard.press("Enter")
  await dialog().waitFor()
  await expect.poll(focused).toBe("Cancel")
}

async function expectClosed(opener: string) {
  await dialog().waitFor({ state: "detached" })
  await expect.poll(focused).toBe(opener)
}

test("Enter and Escape cancel a dialog that has just opened, and its opener regains the focus", async () => {
  await open("Question")
  await page.keyboard.press("Enter")
  await expectClosed("Question")
  await open("Question")
  await page.keyboard.press("Escape")
  await expectClosed("Question")
})

test("the dialog can't be used or closed while the confirmed action runs", async () => {
  await open("Question with slow work")
  await page.keyboard.press("Tab")
  await page.keyboard.press("Enter")
  await expect.poll(() => button("Cancel").isDisabled()).toBe(true)
  expect(await button("Delete").isDisabled()).toBe(true)
  await page.keyboard.press("Enter")
  await page.keyboard.press("Escape")
  await page.mouse.click(5, 5)
  expect(await dialog().isVisible()).toBe(true)

  await dispatch("finish-the-work")
  await expectClosed("Question with slow work")
})

test("after a failed action the dialog stays open for a retry, and its toast can be closed", async () => {
  await open("Question with failing work")
  await page.keyboard.press("Tab")
  await page.keyboard.press("Enter")
  const toast = page.getByText("The task is still running.")
  await toast.waitFor()
  await expect.poll(() => button("Cancel").isEnabled()).toBe(true)
  expect(await focused()).toBe("Delete")
  await page.locator("[data-close-button]").click()
  await toast.waitFor({ state: "detached" })
  expect(await dialog().isVisible()).toBe(true)
  await page.keyboard.press("Escape")
  await expectClosed("Question with failing work")
})

test("the end of an older action doesn't enable the buttons of a newer dialog", async () => {
  await open("Two questions")
  await button("Go on").press("Enter")
  await page.getByRole("dialog", { name: "Second question" }).waitFor()
  await button("Go on").press("Enter")
  await expect.poll(() => button("Cancel").isDisabled()).toBe(true)
  await dispatch("finish-the-first-work")
  expect(await button("Cancel").isDisabled()).toBe(true)
  await dispatch("finish-the-work")
  await expectClosed("Two questions")
})

test("a long message doesn't push the buttons out of view", async () => {
  await open("Question")
  await dialog()
    .getByText("Your changes will be lost.")
    .evaluate(message => {
      message.textContent = "many words ".repeat(5000)
    })
  const { y, height } = (await button("OK").boundingBox())!
  expect(y + height).toBeLessThan(page.viewportSize()!.height)
  await page.keyboard.press("Escape")
  await expectClosed("Question")
})

test("the first Escape clears a search field, and the second closes the sheet around it", async () => {
  await button("Side sheet").click()
  const search = page.getByPlaceholder("Search runs")
  await search.fill("monday")
  await page.keyboard.press("Escape")
  expect(await search.inputValue()).toBe("")
  await page.keyboard.press("Escape")
  await expectClosed("Side sheet")
})

test("a double click opens a side sheet, and doesn't close it or take its focus", async () => {
  await button("Side sheet").dblclick({ delay: 30 })
  expect(await dialog().getAttribute("data-state")).toBe("open")
  expect(await dialog().evaluate(panel => panel.contains(document.activeElement))).toBe(true)
  await page.keyboard.press("Escape")
  await expectClosed("Side sheet")
})
