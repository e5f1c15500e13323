import { expect, test } from "vitest"
import { openPage } from "./open-page.ts"

test("double-clicking a switch disables one skill, and not also the one that takes its place", async () => {
  const { page, close } = await openPage("/#/skills")
  try {
    const first = page.getByRole("switch", { checked: true, disabled: false }).first()
    const name = (await first.getAttribute("aria-label"))!
    await first.hover()
    const click = async (clickCount: number) => {
      await page.mouse.down({ clickCount })
      await page.mouse.up({ clickCount })
    }
    const turning = page.locator("[role=switch][aria-busy=true]")
    await click(1)
    expect(await turning.count()).toBe(1)
    await page.getByRole("switch", { name, checked: false }).waitFor()
    await click(2)
    expect(await turning.count()).toBe(0)
  } finally {
    await close()
  }
})
