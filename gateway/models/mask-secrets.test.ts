import { expect, test } from "vitest"
import { maskSecrets } from "./mask-secrets.ts"

test.each([
  ["bad my-own", "bad …"],
  ["Incorrect API key provided: sk-proj-abcdefgh1234.", "Incorrect API key provided: …."],
  ["Bearer abcdef123456 was refused", "Bearer … was refused"],
  ['{"api_key": "abc12345678"}', '{"api_key": "…"}'],
  ["no access for AIza5yD0123456789abcdefghijklmnopqrstuv", "no access for …"],
  ["no access for AIzaSyD-x3_kQ9aBcDeFgHiJkLmNoPqRsTuVwXy", "no access for …"],
  ["at /bot7481029365:AAHk3sxQ-w8vLm_2nPzR5tYc7Bd9Fg1Hj4K/getMe", "at /bot…/getMe"],
  // These texts contain no secrets, and the user needs them.
  ["model large-sonnet-4-20250514 not found", "model large-sonnet-4-20250514 not found"],
  ["no file in ~/sk-learn-demo, ask ollama", "no file in ~/sk-learn-demo, ask ollama"],
  ["Missing bearer or basic authentication", "Missing bearer or basic authentication"],
  ["maximum context length is 128000 tokens", "maximum context length is 128000 tokens"],
])("maskSecrets hides only the secrets in: %s", (text, expected) => {
  expect(maskSecrets(text, ["my-own", "ollama"])).toBe(expected)
})
