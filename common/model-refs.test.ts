import { expect, test } from "vitest"
import { parseModelRef, runtimeProviderKey } from "./model-refs.ts"

test.each([
  ["openai/gpt-4o", { providerKey: "openai", modelId: "gpt-4o" }],
  [" openrouter/meta/llama ", { providerKey: "openrouter", modelId: "meta/llama" }],
  ["/gpt", null],
  ["gpt/", null],
  ["gpt", null],
  [undefined, null],
])("parses the model reference %j", (ref, parsed) => {
  expect(parseModelRef(ref)).toEqual(parsed)
})

test.each([
  ["openai", "a", "oauth_browser", "openai-codex"],
  ["openai", "a", "api_key", "openai"],
  ["custom", "custom-1a2b3c4d", "api_key", "custom-1a2b3c4d"],
  ["custom", "custom-1a2b-3c4d", "api_key", "custom-custom1a"],
  ["ollama", "5f0c9e2a-77aa-4b1e-9d3f-0a1b2c3d4e5f", "local", "ollama-5f0c9e2a"],
  ["minimax-portal-cn", "a", "oauth_device", "minimax-portal"],
] as const)(
  "the vendor %s with the account %s and %s has the provider key %s",
  (vendorId, id, authMode, key) => {
    expect(runtimeProviderKey({ vendorId, id, authMode })).toBe(key)
  },
)
