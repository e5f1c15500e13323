import { expect, test } from "vitest"
import { normalizeProviderBaseUrl } from "./base-url.ts"

test.each([
  ["custom", "https://a.example/v1/chat/completions/", "openai-completions", "https://a.example/v1"],
  ["custom", " https://a.example/v1/Responses ", "openai-responses", "https://a.example/v1"],
  ["custom", "https://a.example/v1/messages", "anthropic-messages", "https://a.example"],
  ["custom", "https://a.example/messages", "anthropic-messages", "https://a.example"],
  ["custom", "http://localhost:8080", "openai-completions", "http://localhost:8080"],
  ["ollama", "http://localhost:11434/", "openai-completions", "http://localhost:11434/v1"],
  ["ollama", "http://localhost:11434/v1", "openai-completions", "http://localhost:11434/v1"],
  ["minimax-portal", "https://m.example/v1/", "anthropic-messages", "https://m.example/anthropic"],
  ["minimax-portal-cn", "m.example/anthropic", "anthropic-messages", "https://m.example/anthropic"],
  [
    "deepseek",
    "https://a.example/chat/completions/",
    "openai-completions",
    "https://a.example/chat/completions",
  ],
] as const)("normalises the base URL of %s: %s", (vendorId, address, api, expected) => {
  expect(normalizeProviderBaseUrl({ vendorId }, address, api)).toBe(expected)
})

const [openai, anthropic] = ["openai-completions", "anthropic-messages"] as const
test.each([
  [
    "openai.azure.com/openai/deployments/gpt/chat/completions?api-version=2025-01-01-preview",
    openai,
    "/openai/v1",
  ],
  ["cognitiveservices.azure.com/openai/responses?api-version=2025-04-01-preview", openai, "/openai/v1"],
  ["services.ai.azure.com/models/chat/completions?api-version=2024-05-01-preview", openai, "/openai/v1"],
  ["services.ai.azure.com/api/projects/mine", openai, "/openai/v1"],
  ["openai.azure.com/", openai, "/openai/v1"],
  ["openai.azure.com/openai/v1/", openai, "/openai/v1"],
  ["openai.azure.com/openai/v1/chat/completions", openai, "/openai/v1"],
  ["services.ai.azure.com/models", openai, "/models"],
  ["services.ai.azure.com/anthropic/v1/messages", anthropic, "/anthropic"],
  ["services.ai.azure.com", anthropic, "/anthropic"],
])("Azure's URL %s for %s is normalised to the path %s", (shown, api, path) => {
  const url = normalizeProviderBaseUrl({ vendorId: "custom" }, `https://acme.${shown}`, api)
  expect(new URL(url).pathname).toBe(path)
})

test("a URL like Azure's on another host stays unchanged", () => {
  const url = "https://relay.example/openai/deployments/gpt/chat/completions?api-version=2025-01-01"
  expect(normalizeProviderBaseUrl({ vendorId: "custom" }, url, openai)).toBe(url)
})
