import { execFileSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

/** From the message in the window through the gateway and the model-request proxy to a provider, and back. */

declare const tessro: HostBridge

const words = Array.from({ length: 200 }, (_, index) => `word${index} `)
const reply = [...completion.text(...words), completion.end()]
const provider = await startProvider({ events: reply, pauseMs: 5 })
let application: RunningApplication
let page: Page

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
  const now = new Date().toISOString()
  const account = {
    id: "relay",
    vendorId: "custom",
    label: "My relay",
    baseUrl: `${provider.url}/v1`,
    model: "model",
    enabled: true,
    isDefault: false,
    createdAt: now,
    updatedAt: now,
  }
  expect(await host("createAccount", { account, apiKey: "sk-relay" })).toMatchObject({ success: true })
  expect(await host("setDefaultAccount", { accountId: "relay" })).toMatchObject({ success: true })
})
afterAll(async () => {
  await application?.quit()
  provider.close()
})
afterEach(({ task }) => {
  if (task.result?.state === "fail") console.log(application.log())
})

async function host(action: string, payload: object): Promise<unknown> {
  const request = { id: action, module: "providers", action, payload }
  const answer = await page.evaluate(sent => tessro.hostInvoke(sent), request)
  return answer.ok ? answer.data : answer.error
}

async function ask(question: string): Promise<void> {
  const input = page.getByTestId("chat-composer-input")
  await expect.poll(() => input.isEnabled()).toBe(true)
  await input.fill(question)
  await page.keyboard.press("Enter")
}

const lastReply = () => page.getByTestId("acp-assistant-message").last().innerText()
const everything = expect.stringContaining(words.join("").trim())

test("a long reply arrives whole", async () => {
  await ask("Tell me everything")
  await expect.poll(lastReply).toEqual(everything)
  expect(provider.requests[0]).toMatchObject({
    url: "/v1/chat/completions",
    headers: { authorization: "Bearer sk-relay" },
  })
  const config = JSON.parse(readFileSync(join(application.home, ".brantlix/brantlix.json"), "utf8"))
  expect(Object.values(config.models.providers)).toMatchObject([
    { baseUrl: expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+\/providers\/custom-/) },
  ])
})

test("a reply goes on when the proxy's worker dies in its middle", async () => {
  provider.play({ events: completion.text("It begins."), end: "hang" }, { events: reply })
  await ask("Once more")
  await expect.poll(lastReply).toContain("It begins.")
  const worker = join(import.meta.dirname, "../model-proxy/index.ts")
  process.kill(Number(execFileSync("pgrep", ["-f", worker])), "SIGKILL")
  await expect.poll(lastReply).toEqual(everything)
})
