import { expect, test } from "vitest"
import { cleanTranscriptText, isSummaryNoiseText } from "./clean-transcript-text.ts"

const fence = "```"

test.each([
  ["Read it", "Read it"],
  ["[Working directory: /a [b]]\n\nRead it", "Read it"],
  [`Sender (untrusted metadata):\n${fence}json\n{"name": "Ann"}\n${fence}\n\nRead it`, "Read it"],
  ['Sender (a): {"name": "Ann"}\nRead it', "Read it"],
  ["Sender (a): Ann\n\nRead it", "Read it"],
  ["Sender (a):\nRead it", "Read it"],
  ["sender: Ann\nRead it", "Read it"],
  ["The Sender: Ann", "The Sender: Ann"],
  [`${fence}json\n{"a": 1}\n${fence}\nRead it`, "Read it"],
  ["Read it\n[media attached: /a.png] [message_id: 7] now", "Read it now"],
  [`Conversation info (x): ${fence}\n{}\n${fence} Read it`, "Read it"],
  ["[Mon 2026-01-05 09:30 GMT+1] Read it", "Read it"],
  ["Sender: Ann\n[Working directory: /w]\n\nRead it", "Read it"],
  ["[Working directory: /w]\n\n[Working directory: /mine]", "[Working directory: /mine]"],
])("%j is cleaned to %j", (text, cleaned) => {
  expect(cleanTranscriptText(text)).toBe(cleaned)
})

test("a long run of spaces doesn't make the cleaning slow", () => {
  const text = `a${" ".repeat(300_000)}b`
  expect(cleanTranscriptText(text)).toBe(text)
})

test.each([
  ["[brantlix heartbeat poll]", true],
  [" System (untrusted): restarted", true],
  [
    "An async command you ran earlier has completed. Do not relay it to the user unless explicitly requested.",
    true,
  ],
  ["Current time: Monday / 2026-01-05 09:30 UTC ", true],
  ["/start", true],
  ["Current time: Monday / 2026-01-05 09:30 UTC\nand what now?", false],
  ["System: restarted", false],
])("whether a summary ignores %j: %s", (text, isNoise) => {
  expect(isSummaryNoiseText(text)).toBe(isNoise)
})
