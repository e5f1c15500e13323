/** A message's way from the window through the gateway and the model-request proxy to a provider, and back. */

import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { childrenOf } from "../main/gateway/process/process-tree.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

const words = Array.from({ length: 200 }, (_, index) => `word${index} `)
const reply = [...completion.text(...words), completion.end()]
const provider = await startProvider({ events: reply, pauseMs: 5 })
let application: RunningApplication
let page: Page

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
  await useModelAt(page, "relay", provider.url, "sk-relay")
})
afterAll(async () => {
  await application?.quit()
  provider.close()
})

const configPath = () => join(application.home, ".brantlix/brantlix.json")
const readConfig = () => JSON.parse(readFileSync(configPath(), "utf8"))
const throughProxy = expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+\/providers\//)
const everything = expect.stringContaining(words.join("").trim())

test("a long reply arrives complete through the proxy", async () => {
  await ask(page, "Tell me everything")
  await expect.poll(() => lastReply(page)).toEqual(everything)
  expect(provider.requests[0]).toMatchObject({
    url: "/v1/chat/completions",
    headers: { authorization: "Bearer sk-relay" },
  })
  expect(Object.values(readConfig().models.providers)).toMatchObject([{ baseUrl: throughProxy }])
})

test("a reply is completed after the proxy's worker was killed during it", async () => {
  provider.play({ events: completion.text("It begins."), end: "hang" }, { events: reply })
  await ask(page, "Once more")
  await expect.poll(() => lastReply(page)).toContain("It begins.")
  const isWorker = (pid: number) =>
    readFileSync(`/proc/${pid}/cmdline`, "utf8").includes("model-proxy/index.ts")
  process.kill(childrenOf(application.pid).find(isWorker)!, "SIGKILL")
  await expect.poll(() => lastReply(page)).toEqual(everything)
})

test("requests to a hand-written endpoint keep their path once they go through the proxy", async () => {
  const [api, path] = ["anthropic-messages", "/v1/messages"]
  provider.play({ says: [{ text: "All is well" }] })
  const asked = provider.requests.length
  const paths = () => provider.requests.slice(asked).map(({ url }) => url)
  const config = readConfig()
  const models = [{ id: "large" }]
  config.models.providers.mine = { baseUrl: `${provider.url}/v1`, api, apiKey: "sk-mine-0123456789", models }
  config.agents.defaults.model = "mine/large"
  writeFileSync(configPath(), JSON.stringify(config))
  await ask(page, "Are you there?")
  await expect.poll(paths).toEqual([path])

  // Listing the accounts creates one for the endpoint, which the next start of the gateway knows.
  await callHost(page, "providers", "accounts")
  await callHost(page, "gateway", "restart")
  expect(readConfig().models.providers.mine).toMatchObject({ baseUrl: throughProxy })
  await ask(page, "And now?")
  await expect.poll(paths).toEqual([path, path])
  await expect.poll(() => lastReply(page)).toContain("All is well")
})
