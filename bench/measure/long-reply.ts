import type { Page } from "playwright-core"
import type { ScriptStep } from "../../gateway/testing/control/test-control.ts"
import { sampleTexts } from "../../renderer/dev/sample-texts.ts"

/**
 * Returns the steps of a long reply. They contain the text once, with a number of repeats, so that the file from which
 * the gateway reads them stays small.
 */
export function longReply(kilobytes: number, seconds: number): ScriptStep[] {
  const text = `${sampleTexts.join("\n\n")}\n\n`
  const pieces = text.match(/[\s\S]{1,250}/g)!
  const repeat = Math.round((kilobytes * 1000) / text.length)
  const waitMs = (seconds * 1000) / (repeat * pieces.length)
  return [{ repeat, steps: pieces.map(piece => ({ text: piece, waitMs })) }]
}

/** Makes the agent write that reply, and types until it is complete. */
export async function streamAndType(page: Page, isScrolledUp: boolean): Promise<void> {
  const stop = page.getByRole("button", { name: "Stop" })
  await page.getByTestId("chat-composer-input").focus()
  await page.keyboard.type("Go on")
  await page.keyboard.press("Enter")
  await stop.waitFor()
  if (isScrolledUp) {
    await page.getByTestId("chat-scroll-container").hover()
    await page.mouse.wheel(0, -3000)
  }
  while (await stop.isVisible()) await page.keyboard.type("typing ", { delay: 60 })
  await page.getByTestId("chat-composer-input").fill("")
}
