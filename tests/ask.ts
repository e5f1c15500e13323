import type { Page } from "playwright-core"
import { expect } from "vitest"

const inputOf = (page: Page) => page.getByTestId("chat-composer-input")

/** Writes to the agent, once it can be written to: a gateway that was killed takes a while to come back. */
export async function write(page: Page, question: string): Promise<void> {
  const input = inputOf(page)
  await expect.poll(() => input.isEnabled(), { timeout: 30_000 }).toBe(true)
  await input.fill(question)
  await input.press("Enter")
}

/** Not for a question that is refused: its text comes back before anyone has seen the composer empty. */
export async function ask(page: Page, question: string): Promise<void> {
  await write(page, question)
  // It stays in the composer while the gateway restarts.
  await expect.poll(() => inputOf(page).inputValue(), { timeout: 30_000 }).toBe("")
}

export const lastReply = (page: Page) => page.getByTestId("acp-assistant-message").last().innerText()
