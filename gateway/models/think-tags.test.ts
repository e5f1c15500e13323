import { expect, test } from "vitest"
import { newReasoningSeparator } from "./think-tags.ts"

test.each([
  ["\n<think>\na < b</think>\n\nHi", { thought: "a < b", text: "Hi" }],
  ["<think>\n\n</think>\n\nHi", { thought: "", text: "Hi" }],
  ["The tag <think>x</think>", { thought: "", text: "The tag <think>x</think>" }],
  ["<reasoning>a </think> b</reasoning>Hi", { thought: "a </think> b", text: "Hi" }],
  ["<th", { thought: "", text: "<th" }],
  ["<think>Never closed", { thought: "Never closed", text: "Never closed" }],
])("reasoning between tags is separated from the reply: %j", (words, expected) => {
  for (const size of [1, 3, 99]) expect(separate(words, size)).toEqual(expected)
})

test("a model that writes only the closing tag is recognised from its second reply on", () => {
  const words = "Well</think>Hi"
  expect(separate(words, 3).text).toBe(words)
  expect(separate(words, 3)).toEqual({ thought: "Well", text: "Hi" })
  // If such a reply has no closing tag, all of it is the reply.
  expect(separate("Hi", 3).text).toBe("Hi")
  expect(separate("Hi", 3)).toEqual({ thought: "", text: "Hi" })
  for (const about of [
    "`</think>` ends it",
    "```js\ntext.replace(/.*</think>/s)\n```",
    "<think> and </think>",
  ]) {
    separate(`So: ${about}`, 3)
    expect(separate("Hi", 3)).toEqual({ thought: "", text: "Hi" })
  }
})

function separate(words: string, size: number) {
  const separateReasoning = newReasoningSeparator("acme/gpt-oss")
  const separated = { thought: "", text: "" }
  const pieces = words.match(new RegExp(`[^]{1,${size}}`, "g"))!
  const parts = pieces.map(delta => ({ type: "text" as const, delta }))
  for (const part of [...parts, { type: "finished" as const, stopReason: "stop" as const }])
    for (const one of separateReasoning(part))
      if (one.type === "text" || one.type === "thought") separated[one.type] += one.delta
  return separated
}
