import { expect, test } from "vitest"
import {
  contentText,
  isInterSessionUserMessage,
  normalizeUserTurnText,
  occurrencesFromTail,
} from "./user-turn-text.ts"

test.each([
  ["a string stays unchanged", " a\r\nb ", " a\r\nb "],
  [
    "blank blocks and those of other kinds are omitted",
    [
      { type: "text", text: "a" },
      { type: "text", text: " \n" },
      { type: "image", text: "x" },
      null,
      { type: "text", text: "b" },
    ],
    "a\nb",
  ],
  ["anything else has no text", { text: "a" }, ""],
])("%s", (_name, content, text) => {
  expect(contentText(content)).toBe(text)
})

test.each([
  ["[Working directory: /w]\n\nRead it", "Read it"],
  ["[Working directory: /a [b]]\r\n\r\nRead\r\nit\r\n", "Read\nit"],
  ["Read\n[Working directory: /w]", "Read\n[Working directory: /w]"],
  ["[Working directory: /w", "[Working directory: /w"],
])("the user's text %j is normalised to %j", (text, normalized) => {
  expect(normalizeUserTurnText(text)).toBe(normalized)
})

test.each([
  [{ content: "hi", provenance: { kind: "Inter_Session" } }, true],
  [{ content: [{ type: "text", text: "[Inter-session message] from=x" }] }, true],
  [{ content: "[Inter-session messages]" }, false],
  [{ content: "hi", provenance: null }, false],
])("whether %j comes from another session: %s", (message, answer) => {
  expect(isInterSessionUserMessage(message)).toBe(answer)
})

test("the occurrences of a text are counted from the end", () => {
  expect(occurrencesFromTail(["a", "b", "a", "a"])).toEqual([3, 1, 2, 1])
})
