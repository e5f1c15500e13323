import { expect, test } from "vitest"
import type { ModelEntry, ProviderEntry } from "../config/config.ts"
import { outputLimit } from "./output-limit.ts"

const anthropic = "anthropic-messages"

test.each<[string, ProviderEntry, Partial<ModelEntry>, number | undefined]>([
  ["acme", { api: anthropic }, {}, 32_768],
  ["acme", { api: anthropic, maxTokens: 500 }, { maxTokens: 900.5 }, 900],
  ["minimax-portal", { api: anthropic }, {}, 131_072],
  ["custom-1", { api: anthropic, baseUrl: "https://API.minimaxi.com/anthropic" }, {}, 131_072],
  ["acme", { api: "openai-completions" }, {}, undefined],
])("the output limit of %s with %j and %j is %s", (provider, entry, model, expected) => {
  expect(outputLimit({ provider, name: provider, id: "m", entry, model, agentDir: "" })).toBe(expected)
})
