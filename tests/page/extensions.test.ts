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

test("an extension brings a page with its entry in the sidebar, and hides another's", async () => {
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

test("a message that an extension refuses is back in the composer, with the reason in a toast", async () => {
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

test("a message that an extension holds up isn't overtaken, nor lost with the page", async () => {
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

test("it shows something at each skill and below the composer", async () => {
  await page.getByText("Weather: running").waitFor()
  await page.evaluate("location.hash = '/skills'")
  await page.getByTestId("skill-row").first().click()
  await page.getByTestId("skill-detail-sheet").getByText(": checked").waitFor()
})
