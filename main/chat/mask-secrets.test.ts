import { expect, test } from "vitest"
import { maskSecrets } from "./mask-secrets.ts"

const key = `sk-${"a1B2".repeat(5)}`

test.each([
  [`Incorrect API key provided: ${key}. See help.`, "Incorrect API key provided: [redacted]. See help."],
  ["sk-proj-Ab3_x-9Zk2pQ7rT5 is unknown", "[redacted] is unknown"],
  ["Authorization: Bearer eyJh.bG9y-x1", "Authorization: Bearer [redacted]"],
  ...[
    "Missing bearer or basic authentication",
    "No such folder: /home/anna/sk-learn-demo",
    "/work/sk-learn-demo-2024/notes.md",
    "risk-assessment and task-management",
  ].map(text => [text, text]),
])("%s", (text, expected) => {
  expect(maskSecrets(text)).toBe(expected)
})
