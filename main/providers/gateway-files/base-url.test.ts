import { expect, test } from "vitest"
import { normalizeProviderBaseUrl } from "./base-url.ts"

test.each([
  ["custom", "https://a.example/v1/chat/completions/", "openai-completions", "https://a.example/v1"],
  ["custom", " https://a.example/v1/Responses ", "openai-responses", "https://a.example/v1"],
  ["custom", "https://a.example/v1/messages", "anthropic-messages", "https://a.example"],
  ["custom", "https://a.example/messages", "anthropic-messages", "https://a.example"],
  ["custom", "http://localhost:8080", "openai-completions", "http://localhost:8080"],
  [
    "custom",
    "https://a.example/openai/deployments/gpt/chat/completions?api-version=2025-01-01-preview",
    "openai-completions",
    "https://a.example/openai/v1",
  ],
  [
    "openai",
    "https://a.example/openai/responses?api-version=1",
    "openai-responses",
    "https://a.example/openai/v1",
  ],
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
] as const)("%s at %s", (vendorId, address, api, expected) => {
  expect(normalizeProviderBaseUrl({ vendorId }, address, api)).toBe(expected)
})
