import type { Page } from "playwright-core"
import { expect } from "vitest"

const inputOf = (page: Page) => page.getByTestId("chat-composer-input")

/** Sends a message once the composer is enabled: a gateway that was killed takes a while to come back. */
export async function sendMessage(page: Page, prompt: string): Promise<void> {
  const input = inputOf(page)
  await expect.poll(() => input.isEnabled(), { timeout: 30_000 }).toBe(true)
  await input.fill(prompt)
  await input.press("Enter")
}

/**
 * Sends a prompt, and waits until the composer is empty. Not for a prompt that is refused: its text may return before
 * this sees the composer empty.
 */
export async function ask(page: Page, prompt: string): Promise<void> {
  await sendMessage(page, prompt)
  // The text stays in the composer while the gateway restarts.
  await expect.poll(() => inputOf(page).inputValue(), { timeout: 30_000 }).toBe("")
}

export const lastReply = (page: Page) => page.getByTestId("acp-assistant-message").last().innerText()
