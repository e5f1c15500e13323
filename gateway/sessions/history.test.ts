import { expect, test } from "vitest"
import type { Message } from "../protocol/messages.ts"
import { shortenTexts } from "./history.ts"

const messagesOf = (...texts: string[]): Message[] =>
  texts.map((text, index) => ({
    role: "user",
    id: `m${index}`,
    timestamp: 0,
    content: [{ type: "text", text }],
  }))

test.each([
  ["messages within the limit stay unchanged", ["aaaa", "b"], 5, ["aaaa", "b"]],
  [
    "only the longest messages are truncated",
    ["x".repeat(100), "short", "y".repeat(60)],
    85,
    ["x".repeat(27), "short", "y".repeat(27)],
  ],
])("%s", (_, texts, maxChars, expected) => {
  const shorter = shortenTexts(messagesOf(...texts), maxChars)
  const result = shorter.flatMap(message => message.content.map(block => ("text" in block ? block.text : "")))
  expect(result.join("").length).toBeLessThanOrEqual(maxChars)
  expect(result.map(text => text.replace(/…\(truncated\)…$/, ""))).toEqual(expected)
})
