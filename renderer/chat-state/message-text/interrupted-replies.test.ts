import { expect, test } from "vitest"
import { extractMessageText } from "./display-text.ts"
import { joinInterruptedReplies } from "./interrupted-replies.ts"

const says = (text: string, fields = {}) => ({ role: "assistant", content: text, ...fields })
const cut = says("The quick brown fox jum", { id: "1", stopReason: "length" })
const rest = says("ps over the lazy dog.", { id: "2", stopReason: "stop" })
const notice = { role: "user", content: "Done", provenance: { kind: "inter_session" } }

test.each([
  ["a reply that was cut and its rest", [cut, rest], 1],
  ["one that was cut twice", [cut, { ...rest, stopReason: "aborted" }, says(" The end.")], 1],
  ["with a notice in between", [cut, notice, rest], 2],
  ["with a tool's answer in between", [cut, { role: "toolResult", content: "Done" }, rest], 3],
  ["with a question in between", [cut, { role: "user", content: "Go on" }, rest], 3],
  ["two whole replies", [rest, rest], 2],
])("%s", (_, messages, count) => {
  const joined = joinInterruptedReplies(messages)
  expect(joined).toHaveLength(count)
  const isJoined = extractMessageText(joined[0]).startsWith("The quick brown fox jumps over the lazy dog.")
  expect(isJoined).toBe(count < messages.length)
  // The joined reply stays the same object, so it isn't rendered again when other messages change.
  expect(joinInterruptedReplies(messages)[0]).toBe(joined[0])
})
