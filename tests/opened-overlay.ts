import type { Frame, Page } from "playwright-core"
import { expect } from "vitest"

/** The menu or dialog of the shell that lies above the page, once it has the keyboard. */
export async function openedOverlay(page: Page): Promise<Frame> {
  await expect.poll(() => page.frame("tessro-overlay")).not.toBeNull()
  const overlay = page.frame("tessro-overlay")!
  await overlay.locator(":focus").waitFor()
  return overlay
}

export async function closedOverlay(page: Page): Promise<void> {
  await expect.poll(() => page.frame("tessro-overlay")).toBeNull()
}
