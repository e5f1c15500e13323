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

test("a web image in a reply is requested only after a click, and only once", async () => {
  const requests: string[] = []
  const image = "<svg xmlns='http://www.w3.org/2000/svg' width='90' height='50'/>"
  await page.route("https://ferries.example.com/**", route => {
    requests.push(route.request().url())
    return route.fulfill({ contentType: "image/svg+xml", body: image })
  })
  const button = page.getByRole("button", { name: "Show picture from ferries.example.com" })
  await button.scrollIntoViewIfNeeded()
  expect(requests).toEqual([])
  await button.press("Enter")
  await expect.poll(() => page.getByAltText("Winter plan").boundingBox()).toMatchObject({ width: 90 })
  expect(requests).toEqual(["https://ferries.example.com/winter.png?who=anna"])
  expect(await page.getByTestId("acp-chat-timeline").textContent()).not.toContain("MEDIA:")
})

test("a program for a file can be chosen by keyboard, and an error is shown if it fails", async () => {
  await page.getByRole("button", { name: "Open bookings-2026.xlsx with" }).press("Enter")
  const programs = page.getByTestId("acp-attachment-open-with-app")
  await expect.poll(() => programs.allTextContents()).toEqual(["Numbers", "Gnumeric", "LibreOffice Calc"])
  await programs.first().press("Enter")
  await page.getByText("Could not open file with the selected application").waitFor()
})

test("an SVG image is copied as PNG in its full size", async () => {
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

test("a reply with many images stops rendering, and is copied with all of them", async () => {
  const { origin } = new URL(page.url())
  await page.goto(`${origin}/chat-states.html?state=media-many&theme=light&language=en`)
  const last = page.getByAltText("Draft 11")
  await expect.poll(() => last.evaluate(image => (image as HTMLImageElement).naturalWidth)).toBe(1200)
  const changes = () =>
    page.evaluate(async () => {
      let count = 0
      const observer = new MutationObserver(records => {
        count += records.length
      })
      observer.observe(document.body, { childList: true, subtree: true })
      await new Promise(resolve => setTimeout(resolve, 1000))
      observer.disconnect()
      return count
    })
  await expect.poll(changes).toBe(0)

  await last.click()
  await page.keyboard.press("Control+A")
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    document.body.dispatchEvent(
      new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }),
    )
    const { images } = new DOMParser().parseFromString(clipboardData.getData("text/html"), "text/html")
    return Array.from(images, ({ src }) => src.split(/[;/]/, 2).join("/"))
  })
  expect(copied).toHaveLength(12)
  // Images out of view haven't been read yet.
  expect(copied[0]).toBe("file:/")
  expect(copied.at(-1)).toBe("data:image/png")
})
