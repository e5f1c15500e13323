import type { Page } from "playwright-core"
import { expect } from "vitest"
import type { ProviderAccount } from "../common/provider-account.ts"
import { callHost } from "./call-host.ts"

/** Adds a custom provider, or one that poses as a vendor's, and makes it the default. */
export async function useModelAt(
  page: Page,
  id: string,
  url: string,
  apiKey: string,
  vendorId: ProviderAccount["vendorId"] = "custom",
): Promise<void> {
  const now = new Date().toISOString()
  const account: ProviderAccount = {
    id,
    vendorId,
    label: id,
    baseUrl: `${url}/v1`,
    model: "model",
    enabled: true,
    isDefault: false,
    createdAt: now,
    updatedAt: now,
  }
  expect(await callHost(page, "providers", "createAccount", { account, apiKey })).toMatchObject({
    success: true,
  })
  expect(await callHost(page, "providers", "setDefaultAccount", { accountId: id })).toMatchObject({
    success: true,
  })
}
