import { expect, test } from "vitest"
import { redactDiagnosticText } from "../providers/redact-diagnostic.ts"
import { maskSecrets } from "./mask-secrets.ts"

const key = `sk-${"a1B2".repeat(5)}`
const otherKey = "AIzaSyD-x3_kQ9aBcDeFgHiJkLmNoPqRsTuVwXy"
const bot = "7481029365:AAHk3sxQ-w8vLm_2nPzR5tYc7Bd9Fg1Hj4K"

/** A text, and the secret in it, if there is one. */
test.each<[string, string?]>([
  [`Incorrect API key provided: ${key}. See help.`, key],
  ["sk-proj-Ab3_x-9Zk2pQ7rT5 is unknown", "sk-proj-Ab3_x-9Zk2pQ7rT5"],
  ["Authorization: Bearer eyJh.bG9y-x1", "eyJh.bG9y-x1"],
  ["x-api-key: 0a1b2c3d4e5f, next", "0a1b2c3d4e5f"],
  ["git clone with token=ghp_a1B2c3D4e5F6 failed", "ghp_a1B2c3D4e5F6"],
  [String.raw`{"body":"{\"botToken\": \"17:short-0a1b2c3d\"}"}`, "17:short-0a1b2c3d"],
  [`No access for ${otherKey}`, otherKey],
  [`Fetching /bot${bot}/getMe`, bot],
  ["Missing bearer or basic authentication"],
  ["No such folder: /home/anna/sk-learn-demo"],
  ["/work/sk-learn-demo-2024/notes.md"],
  ["risk-assessment and task-management"],
  ["Merged 9fceb02d0ae598e95dc970b74767f19372d61af8 into main"],
  ["sessionKey=agent:main:3f2b8c1e-9a4d-4c6b-8f21-0d5e7a9b1c3d"],
  ["1798756656:3f2b8c1e-9a4d-4c6b-8f21-0d5e7a9b1c3d"],
  ["const token = process.env.API_TOKEN_2; password = base64Encode(login)"],
  ["secret: /run/secrets/database1, tokens: 128000000"],
])("masks nothing but secrets: %s", (text, secret) => {
  expect(maskSecrets(text)).toBe(secret ? text.replace(secret, "[redacted]") : text)
  if (secret) expect(redactDiagnosticText(text)).not.toContain(secret)
})
