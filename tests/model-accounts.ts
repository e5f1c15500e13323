import type { Page } from "playwright-core"
import { expect } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import type { ProviderAccount } from "../common/provider-account.ts"

/** For tests in which the user's own models answer. */

declare const tessro: HostBridge

/** What a host module answers, or the error. */
export async function callHost(
  page: Page,
  module: string,
  action: string,
  payload?: object,
): Promise<unknown> {
  const request = { id: action, module, action, payload }
  const answer = await page.evaluate(sent => tessro.hostInvoke(sent), request)
  return answer.ok ? answer.data : answer.error
}

export const callProviders = (page: Page, action: string, payload?: object) =>
  callHost(page, "providers", action, payload)

/** Adds an endpoint of the user's own, and makes it the default. */
export async function useModelAt(page: Page, id: string, url: string, apiKey: string): Promise<void> {
  const now = new Date().toISOString()
  const account: ProviderAccount = {
    id,
    vendorId: "custom",
    label: id,
    baseUrl: `${url}/v1`,
    model: "model",
    enabled: true,
    isDefault: false,
    createdAt: now,
    updatedAt: now,
  }
  expect(await callProviders(page, "createAccount", { account, apiKey })).toMatchObject({ success: true })
  expect(await callProviders(page, "setDefaultAccount", { accountId: id })).toMatchObject({ success: true })
}

export async function ask(page: Page, question: string): Promise<void> {
  const input = page.getByTestId("chat-composer-input")
  await expect.poll(() => input.isEnabled()).toBe(true)
  await input.fill(question)
  await page.keyboard.press("Enter")
}

export const lastReply = (page: Page) => page.getByTestId("acp-assistant-message").last().innerText()
