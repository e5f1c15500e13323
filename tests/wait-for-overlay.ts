import type { Frame, Page } from "playwright-core"
import { expect } from "vitest"

/** Waits until a menu or dialog of the shell is above the page and has the focus. */
export async function waitForOverlay(page: Page): Promise<Frame> {
  await expect.poll(() => page.frame("tessro-overlay")).not.toBeNull()
  const overlay = page.frame("tessro-overlay")!
  await overlay.locator(":focus").waitFor()
  return overlay
}

export async function waitForOverlayEnd(page: Page): Promise<void> {
  await expect.poll(() => page.frame("tessro-overlay")).toBeNull()
}
