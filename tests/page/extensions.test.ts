import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/?extension=weather"))
})
afterAll(() => close?.())
beforeEach(() => page.evaluate("location.hash = '/'"))

const input = () => page.getByTestId("chat-composer-input")
const toast = (text: string) => page.locator("[data-sonner-toast]", { hasText: text })
const promptsSent = () => page.evaluate("globalThis.prompts?.length ?? 0")

test("an extension adds a page with its entry in the sidebar, and hides another entry", async () => {
  await page.getByTestId("sidebar-nav-weather").click()
  await page.getByRole("heading", { name: "Sunny" }).waitFor()
  expect(await page.getByTestId("sidebar-nav-weather").getAttribute("aria-current")).toBe("page")
  expect(await page.getByTestId("sidebar-nav-agents").count()).toBe(1)
  expect(await page.getByTestId("sidebar-nav-cron").count()).toBe(0)
})

const followPrompts = () =>
  page.evaluate(`{
    const { hostInvoke } = tessro
    globalThis.prompts = []
    tessro.hostInvoke = request => {
      if (request.action === "sendAcpPrompt") prompts.push(request.payload)
      return hostInvoke(request)
    }
  }`)

test("a message that an extension refuses returns to the composer, and a toast says why", async () => {
  await followPrompts()
  for (const [text, reason] of [
    ["Will it rain?", "No rain, please."],
    ["Is there a storm?", "The weather service is down."],
  ] as const) {
    await input().fill(text)
    await input().press("Enter")
    await toast(reason).waitFor()
    await expect.poll(() => input().inputValue()).toBe(text)
  }
  expect(await promptsSent()).toBe(0)

  await input().fill("Is it sunny?")
  await input().press("Enter")
  await input().press("Enter")
  await expect.poll(promptsSent).toBe(1)
  expect((await input().inputValue()).trim()).toBe("")
})

test("a message that an extension delays keeps its order, and survives a reload", async () => {
  const send = async (text: string) => {
    await input().fill(text)
    await input().press("Enter")
  }
  await send("Is it slow?")
  await expect.poll(() => input().inputValue()).toBe("")
  await page.reload()
  await expect.poll(() => input().inputValue()).toBe("Is it slow?")

  await page.getByTestId("sidebar-new-chat").click()
  await followPrompts()
  await send("Is it slow?")
  await send("Is it quick?")
  const shown = page.getByText(/^Is it (slow|quick)\?$/)
  await expect.poll(() => shown.allInnerTexts()).toEqual(["Is it slow?", "Is it quick?"])
})

test("an extension adds content to a skill's details and below the composer", async () => {
  await page.getByText("Weather: running").waitFor()
  await page.evaluate("location.hash = '/skills'")
  await page.getByTestId("skill-row").first().click()
  await page.getByTestId("skill-detail-sheet").getByText(": checked").waitFor()
})
