import type { Locator, Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/settings"))
  await page.setViewportSize({ width: 900, height: 600 })
  await page.getByTestId("settings-dev-mode-switch").click()
})
afterAll(() => close?.())
beforeEach(() => page.reload())

const goTo = (name: string) => page.getByTestId(`sidebar-nav-${name}`).click()
const button = (name: string) => page.getByRole("button", { name, exact: true })

async function covers(toast: Locator, other: Locator): Promise<boolean> {
  await toast.evaluate(element => Promise.all(element.getAnimations().map(({ finished }) => finished)))
  const [a, b] = [(await toast.boundingBox())!, (await other.boundingBox())!]
  const isBeside = a.x + a.width <= b.x || b.x + b.width <= a.x
  return !isBeside && a.y < b.y + b.height && b.y < a.y + a.height
}

test.each([
  {
    form: "a task",
    open: async () => {
      await goTo("cron")
      await page.getByTestId("cron-new-task-button").click()
    },
    save: "Create Task",
    field: "Task Name",
    fault: "Please enter a task name",
  },
  {
    form: "the image service",
    open: async () => {
      await goTo("image-generation")
      await page.getByTestId("image-generation-timeout").fill("2000")
    },
    save: "Save",
    field: "Image Base URL",
    fault: "Image Base URL is required",
  },
  {
    form: "a captured note",
    open: async () => {
      await goTo("knowledge")
      await button("Capture").click()
    },
    save: "Save to Knowledge",
    field: "Title",
    fault: "Title and content are required.",
  },
])("$form: a missing field gets the focus, and the toast leaves the button free", async given => {
  await given.open()
  await button(given.save).click()
  const toast = page.locator("[data-sonner-toast][data-mounted=true]")
  await toast.getByText(given.fault).waitFor()
  expect(await covers(toast, button(given.save))).toBe(false)

  const field = page.getByRole("textbox", { name: given.field, description: given.fault })
  expect(await field.getAttribute("aria-invalid")).toBe("true")
  await page.keyboard.type("x")
  expect(await field.count()).toBe(0)
  expect(await page.getByLabel(given.field, { exact: true }).inputValue()).toBe("x")
})

test("Escape closes the capture form without losing its text", async () => {
  await goTo("knowledge")
  // The panel is still open if an earlier test has left text in it.
  if ((await button("Capture").getAttribute("aria-expanded")) === "false") await button("Capture").click()
  await page.getByLabel("Title", { exact: true }).fill("Plan")
  await page.keyboard.press("Escape")
  expect(await page.getByTestId("knowledge-capture-panel").count()).toBe(0)
  // The focus is on the button that opened the panel.
  await page.keyboard.press("Enter")
  expect(await page.getByLabel("Title", { exact: true }).inputValue()).toBe("Plan")
})
