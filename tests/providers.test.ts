/** Accounts that the user adds on the settings page, and which model answers then. */

import { mkdtempSync, rmSync, symlinkSync } from "node:fs"
import { createServer } from "node:http"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

let application: RunningApplication
let page: Page
const replyWith = (text: string) => ({ events: [...completion.text(text), completion.end()] })
const first = await startProvider(replyWith("The first model speaks."))
const second = await startProvider(replyWith("The second model speaks."))
const tokens = { access_token: "access", refresh_token: "refresh", expires_in: 3600 }
const signInService = await startProvider({
  status: 200,
  message: JSON.stringify(tokens),
  headers: { "content-type": "application/json" },
})
const programs = mkdtempSync(join(tmpdir(), "tessro-programs-"))

beforeAll(async () => {
  // Replaces the user's browser, which a sign-in opens.
  symlinkSync("/bin/true", join(programs, "xdg-open"))
  application = await startApplication(undefined, {
    TESSRO_OPENAI_CLIENT_ID: "tessro",
    TESSRO_OPENAI_SIGN_IN_URL: signInService.url,
    DEEPSEEK_API_KEY: "the user's own",
    PATH: `${programs}:${process.env.PATH}`,
  })
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  first.close()
  second.close()
  signInService.close()
  rmSync(programs, { recursive: true })
})

test("a provider's URL and key are checked before it is added; it answers the next message", async () => {
  await ask(page, "Hello")
  await expect.poll(() => lastReply(page)).toContain("Settings → AI Providers")
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByRole("button", { name: "Add Your First Provider" }).click()
  await page.getByRole("button", { name: "Anthropic" }).click()
  await page.getByRole("button", { name: "Add Provider" }).click()
  await page.getByText("No API key is stored for this provider yet.").waitFor()
  await page.getByRole("button", { name: "Change provider" }).click()
  await page.getByRole("button", { name: "Custom" }).click()
  await page.getByLabel("Display Name").fill("Hosting partner")
  await page.getByLabel("Base URL").fill("http://127.0.0.1:2/v1")
  await page.getByLabel("Model ID", { exact: true }).fill("model")
  // A click beside the dialog must not lose what was typed.
  await page.mouse.click(5, 5)
  const key = page.getByLabel("API Key", { exact: true })
  await key.fill("sk-revoked-0123456789")
  await page.keyboard.press("Enter")
  await page.getByText("Connection error").waitFor()

  first.play({ status: 404, message: "Not Found" })
  await page.getByLabel("Base URL").fill(first.url)
  await page.keyboard.press("Enter")
  await page.getByText("No model service answers").waitFor()
  expect(await page.locator("[aria-invalid=true]").inputValue()).toBe(first.url)

  first.play({ status: 401, message: "This token was revoked." })
  await page.getByLabel("Base URL").fill(`${first.url}/v1`)
  await page.keyboard.press("Enter")
  await page.getByText("Invalid API key: This token was revoked.").waitFor()
  await page.getByRole("button", { name: "Save" }).waitFor()
  expect(await callHost(page, "providers", "accounts")).toEqual([])

  first.play(replyWith("The first model speaks."))
  await key.fill("sk-good-0123456789")
  await page.keyboard.press("Enter")
  await page
    .getByRole("listitem", { name: "Hosting partner" })
    .getByText("Default", { exact: true })
    .waitFor()
  await page.goBack()
  await ask(page, "Who are you?")
  await expect.poll(() => lastReply(page)).toContain("The first model speaks.")
  expect(first.requests.at(-1)!.headers.authorization).toBe("Bearer sk-good-0123456789")
})

test("a new default account answers the next message, and its token usage is recorded", async () => {
  await useModelAt(page, "two", second.url, "sk-two-0123456789")
  await ask(page, "And now?")
  await expect.poll(() => lastReply(page)).toContain("The second model speaks.")
  // The gateway records this once the reply is complete.
  const lastUsage = () => callHost(page, "usage", "recentTokenHistory", { limit: 1 })
  await expect
    .poll(lastUsage)
    .toMatchObject([
      { agentId: "main", content: "The second model speaks.", inputTokens: 10, totalTokens: 15 },
    ])
})

test("after the default account is deleted, the next one replies, and finally the built-in agent", async () => {
  expect(await callHost(page, "providers", "deleteAccount", { accountId: "two" })).toEqual({ success: true })
  await ask(page, "Still there?")
  await expect.poll(() => lastReply(page)).toContain("The first model speaks.")
  const { accountId } = (await callHost(page, "providers", "getDefaultAccount")) as { accountId: string }
  await callHost(page, "providers", "deleteAccount", { accountId })
  await ask(page, "Anybody?")
  await expect.poll(() => lastReply(page)).toContain("Settings → AI Providers")
})

test("an account's API key is sent to the vendor, but hidden from the agent's commands", async () => {
  const apiKey = "sk-deepseek-0123456789"
  await useModelAt(page, "deepseek-1", first.url, apiKey, "deepseek")
  // When it starts, the gateway gets the keys in its own environment.
  await callHost(page, "gateway", "restart")
  const call = completion.call(0, { id: "env", name: "exec", arguments: '{"command":"env"}' })
  first.play({ events: [call, completion.end("tool_calls")] }, replyWith("Done."))
  await ask(page, "What is in your environment?")
  await page.getByRole("button", { name: "Allow once" }).click()
  await expect.poll(() => lastReply(page)).toContain("Done.")
  const { headers, body } = first.requests.at(-1)!
  expect(headers.authorization).toBe(`Bearer ${apiKey}`)
  const variables = JSON.stringify(body)
  expect(variables).toContain("DEEPSEEK_API_KEY=the user's own")
  expect(variables).not.toContain(apiKey)
  await callHost(page, "providers", "deleteAccount", { accountId: "deepseek-1" })
})

test("a sign-in with a pasted callback URL adds an account, and makes it the default one", async () => {
  // With this port in use, the browser can't return by itself, and the URL is pasted.
  const taken = createServer().listen(1455, "127.0.0.1")
  taken.on("error", () => {})
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByRole("button", { name: "Add Provider" }).click()
  await page.getByRole("button", { name: "OpenAI" }).click()
  await page.getByRole("radio", { name: "OAuth Login" }).click()
  await page.getByRole("button", { name: "Login with Browser" }).click()
  await page.getByLabel("callback port 1455 is in use").fill("http://localhost:1455/auth/callback?code=good")
  await page.keyboard.press("Enter")
  const account = page.getByRole("listitem", { name: "OpenAI Codex" })
  await account.getByText("Default", { exact: true }).waitFor()
  expect(signInService.requests[0]!.body).toContain("code=good")
  taken.close()
})

test("the gateway restart for a new account waits until the running reply is complete", async () => {
  const words = Array.from({ length: 45 }, (_, index) => `word${index} `)
  await useModelAt(page, "slow", first.url, "sk-slow-0123456789")
  const asked = first.requests.length
  first.play({ events: [...completion.text(...words), completion.end()], pauseMs: 250 })
  await page.goBack()
  await ask(page, "Tell me something long")
  const restarts = () => application.log().split("reason=debounced_restart").length
  const before = restarts()
  await expect.poll(() => lastReply(page), { timeout: 30_000 }).toContain(words.join("").trim())
  expect(restarts()).toBe(before)
  expect(first.requests.length).toBe(asked + 1)
  await expect.poll(restarts, { timeout: 30_000 }).toBeGreaterThan(before)
})
