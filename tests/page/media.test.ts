import type { Page } from "playwright-core"
import { afterEach, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeEach(async () => {
  ;({ page, close } = await openPage("/chat-states.html?state=media-open-with&theme=light&language=en"))
  await page.getByText("Took 42 sec").waitFor()
})
afterEach(() => close?.())

test("a picture that the agent names is asked for after a click, once", async () => {
  const requests: string[] = []
  const picture = "<svg xmlns='http://www.w3.org/2000/svg' width='90' height='50'/>"
  await page.route("https://ferries.example.com/**", route => {
    requests.push(route.request().url())
    return route.fulfill({ contentType: "image/svg+xml", body: picture })
  })
  const button = page.getByRole("button", { name: "Show picture from ferries.example.com" })
  await button.scrollIntoViewIfNeeded()
  expect(requests).toEqual([])
  await button.press("Enter")
  await expect.poll(() => page.getByAltText("Winter plan").boundingBox()).toMatchObject({ width: 90 })
  expect(requests).toEqual(["https://ferries.example.com/winter.png?who=anna"])
  expect(await page.getByTestId("acp-chat-timeline").textContent()).not.toContain("MEDIA:")
})

test("a file opens with the program that is chosen, by keyboard", async () => {
  await page.getByRole("button", { name: "Open bookings-2026.xlsx with" }).press("Enter")
  const programs = page.getByTestId("acp-attachment-open-with-app")
  await expect.poll(() => programs.allTextContents()).toEqual(["Numbers", "Gnumeric", "LibreOffice Calc"])
  await programs.first().press("Enter")
  await page.getByText("Could not open file with the selected application").waitFor()
})

test("a picture is copied as PNG, whatever it is", async () => {
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  await page.getByRole("button", { name: "Copy image" }).click()
  await page.getByRole("button", { name: "Image copied" }).waitFor()
  const size = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read()
    const { width, height } = await createImageBitmap(await item!.getType("image/png"))
    return [width, height]
  })
  expect(size).toEqual([1200, 400])
})

test("an answer of many pictures comes to rest", async () => {
  await page.addInitScript(() => {
    const { createObjectURL } = URL
    URL.createObjectURL = blob => {
      const { dataset } = document.documentElement
      dataset.read = String(Number(dataset.read ?? 0) + 1)
      return createObjectURL(blob)
    }
  })
  const { origin } = new URL(page.url())
  await page.goto(`${origin}/chat-states.html?state=media-many&theme=light&language=en`)
  await page.getByAltText("Draft 11").waitFor()
  await page.waitForTimeout(1000)
  const read = Number(await page.locator("html").getAttribute("data-read"))
  expect(read).toBeGreaterThan(0)
  expect(read).toBeLessThan(100)
})
