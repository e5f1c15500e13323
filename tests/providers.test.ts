import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import type { ProviderAccount } from "../common/provider-account.ts"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

/** Accounts as the user makes them on the settings page, and who answers then. */

declare const tessro: HostBridge

let application: RunningApplication
let page: Page
const says = (text: string) => ({ events: [...completion.text(text), completion.end()] })
const first = await startProvider(says("The first model speaks."))
const second = await startProvider(says("The second model speaks."))

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  first.close()
  second.close()
})
afterEach(({ task }) => {
  if (task.result?.state === "fail") console.log(application.log())
})

async function host(action: string, payload?: object): Promise<unknown> {
  const request = { id: action, module: "providers", action, payload }
  const answer = await page.evaluate(sent => tessro.hostInvoke(sent), request)
  return answer.ok ? answer.data : answer.error
}

const now = new Date().toISOString()
const account = (id: string, baseUrl: string): ProviderAccount => ({
  id,
  vendorId: "custom",
  label: id,
  baseUrl: `${baseUrl}/v1`,
  model: "model",
  enabled: true,
  isDefault: false,
  createdAt: now,
  updatedAt: now,
})
const addAccount = (id: string, baseUrl: string) =>
  host("createAccount", { account: account(id, baseUrl), apiKey: `sk-${id}-0123456789` })

async function ask(question: string): Promise<void> {
  const input = page.getByTestId("chat-composer-input")
  await expect.poll(() => input.isEnabled()).toBe(true)
  await input.fill(question)
  await page.keyboard.press("Enter")
}
const lastReply = () => page.getByTestId("acp-assistant-message").last().innerText()

test("a model added in the settings answers the next message of the chat that was open", async () => {
  await ask("Hello")
  await expect.poll(lastReply).toContain("Settings → AI Providers")
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByRole("button", { name: "Add Your First Provider" }).click()
  await page.getByRole("button", { name: "Custom" }).click()
  await page.getByLabel("Display Name").fill("Hosting partner")
  await page.getByLabel("Base URL").fill("http://127.0.0.1:2/v1")
  await page.getByLabel("Model ID", { exact: true }).fill("model")
  const key = page.getByLabel("API Key", { exact: true })
  await key.fill("sk-revoked-0123456789")
  await page.keyboard.press("Enter")
  await page.getByText("Connection error").waitFor()

  first.play({ status: 401, message: "This token was revoked." })
  await page.getByLabel("Base URL").fill(`${first.url}/v1`)
  await page.keyboard.press("Enter")
  await page.getByText("Invalid API key: This token was revoked.").waitFor()
  await page.getByRole("button", { name: "Save" }).waitFor()
  expect(await host("accounts")).toEqual([])

  first.play(says("The first model speaks."))
  await key.fill("sk-good-0123456789")
  await page.keyboard.press("Enter")
  await page
    .getByRole("listitem", { name: "Hosting partner" })
    .getByText("Default", { exact: true })
    .waitFor()
  await page.goBack()
  await ask("Who are you?")
  await expect.poll(lastReply).toContain("The first model speaks.")
  expect(first.requests.at(-1)!.headers.authorization).toBe("Bearer sk-good-0123456789")
})

test("the account chosen as default answers from the next message on", async () => {
  expect(await addAccount("two", second.url)).toMatchObject({ success: true })
  expect(await host("setDefaultAccount", { accountId: "two" })).toEqual({ success: true })
  await ask("And now?")
  await expect.poll(lastReply).toContain("The second model speaks.")
})

test("when the default account goes the next one answers, and without any the built-in agent", async () => {
  expect(await host("deleteAccount", { accountId: "two" })).toEqual({ success: true })
  await ask("Still there?")
  await expect.poll(lastReply).toContain("The first model speaks.")
  const { accountId } = (await host("getDefaultAccount")) as { accountId: string }
  await host("deleteAccount", { accountId })
  await ask("Anybody?")
  await expect.poll(lastReply).toContain("Settings → AI Providers")
})
