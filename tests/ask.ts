import type { Page } from "playwright-core"
import { expect } from "vitest"

/** Writes to the agent, once it can be written to: a gateway that was killed takes a while to come back. */
export async function ask(page: Page, question: string): Promise<void> {
  const input = page.getByTestId("chat-composer-input")
  await expect.poll(() => input.isEnabled(), { timeout: 30_000 }).toBe(true)
  await input.fill(question)
  await input.press("Enter")
  // It stays in the composer while the gateway restarts.
  await expect.poll(() => input.inputValue(), { timeout: 30_000 }).toBe("")
}

export const lastReply = (page: Page) => page.getByTestId("acp-assistant-message").last().innerText()
