import type { Page } from "playwright-core"
import { expect } from "vitest"

/** Writes to the agent, once it can be written to: a gateway that was killed takes a while to come back. */
export async function ask(page: Page, question: string): Promise<void> {
  const input = page.getByTestId("chat-composer-input")
  await expect.poll(() => input.isEnabled(), { timeout: 30_000 }).toBe(true)
  await input.fill(question)
  // It stays in the composer while the gateway restarts.
  const send = async () => {
    await input.press("Enter")
    return input.inputValue()
  }
  await expect.poll(send, { timeout: 30_000, interval: 200 }).toBe("")
}

export const lastReply = (page: Page) => page.getByTestId("acp-assistant-message").last().innerText()
