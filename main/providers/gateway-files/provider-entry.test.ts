import { expect, test } from "vitest"
import { applyMoonshotWebSearch } from "./moonshot-search.ts"
import { upsertModelsProviderEntry } from "./provider-entry.ts"
import type { RuntimeProvider } from "./runtime-provider.ts"

const provider: RuntimeProvider = {
  providerKey: "relay",
  name: "Relay",
  api: "anthropic-messages",
  isApiGuessed: false,
  baseUrl: "https://relay.example",
  models: [{ id: "m", name: "m", cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 } }],
  isHandWritten: false,
}

const upserted = (existing: object, changes: Partial<RuntimeProvider> = {}) => {
  const config = { models: { providers: { relay: existing } } }
  upsertModelsProviderEntry(config, { ...provider, ...changes })
  return config.models.providers.relay
}

test("an update keeps fields that only the gateway knows, and replaces those of the account", () => {
  const before = { authHeader: true, headers: { a: "b" }, apiKey: "old", models: [{ id: "gone" }], note: 1 }
  expect(upserted(before)).toMatchObject({
    note: 1,
    apiKey: "old",
    headers: { a: "b" },
    models: [{ id: "m" }],
  })
  expect(upserted(before)).not.toHaveProperty("authHeader")
  const emptied = upserted(before, { apiKey: "", headers: {} })
  expect(emptied).not.toHaveProperty("apiKey")
  expect(emptied).not.toHaveProperty("headers")
})

test("fields written by hand stay unless the account has other values", () => {
  const before = { api: "bedrock-converse-stream", authHeader: true, request: { timeoutSeconds: 900 } }
  const changes = { isHandWritten: true, isApiGuessed: true, request: { timeoutSeconds: 180 } }
  expect(upserted(before, changes)).toMatchObject({ ...before, name: "Relay" })
})

test.each([
  ["a model's own is rounded, others get the default", {}, "x", 32_768],
  ["MiniMax has a higher one", { baseUrl: "https://api.minimax.io/anthropic" }, "x", 131_072],
  ["MiniMax has a higher one, even through a relay", {}, "MiniMax-M2.7", 131_072],
])("the limit for a model's output: %s", (_name, changes, id, limit) => {
  const models = [
    { ...provider.models[0]!, id },
    { ...provider.models[0]!, id: "own", maxTokens: 99.5 },
  ]
  const entry = upserted({}, { ...changes, models }) as unknown as { maxTokens: number; models: object[] }
  expect(entry.models).toMatchObject([{ maxTokens: limit }, { maxTokens: 99 }])
  expect(entry.maxTokens).toBe(limit)
})

test("an unknown protocol is rejected", () => {
  expect(() => upserted({}, { api: "smoke" as never })).toThrow(
    /^Invalid Brantlix api protocol for provider "relay": "smoke". Expected one of: openai-completions, /,
  )
})

test("Moonshot's web search settings are moved to its plug-in, without the key", () => {
  const config = {
    tools: { web: { search: { kimi: { apiKey: "k", model: "old", depth: 2 } } } },
    plugins: { entries: { moonshot: { config: { webSearch: { model: "new" } } } } },
  }
  applyMoonshotWebSearch(config, "moonshot")
  expect(config).toEqual({
    plugins: {
      entries: {
        moonshot: {
          config: { webSearch: { model: "new", depth: 2, baseUrl: "https://api.moonshot.cn/v1" } },
        },
      },
    },
  })
})
