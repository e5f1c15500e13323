import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("widgets.html"))
})
afterAll(() => close?.())

test.each([
  [32, 32, 0],
  [180, 60, 0],
  [300, 200, 1],
])(
  "an image of %i × %i pixels opens on a click, and has %i download buttons",
  async (width, height, downloads) => {
    const image = page.getByAltText("pyramid.svg").nth(1)
    await image.evaluate((element, size) => Object.assign(element.style, size), {
      width: `${width}px`,
      height: `${height}px`,
    })
    await image.scrollIntoViewIfNeeded()
    const card = image.locator("../..")
    const { x, y } = (await image.boundingBox())!
    await page.mouse.move(x + width / 2, y + height / 2)
    expect(await card.getByRole("button", { name: "Download" }).count()).toBe(downloads)
    await page.mouse.click(x + width / 2, y + height / 2)
    await page.getByRole("dialog", { name: "pyramid.svg" }).waitFor()
    await page.keyboard.press("Escape")
    await page.getByRole("dialog").waitFor({ state: "detached" })
  },
)
