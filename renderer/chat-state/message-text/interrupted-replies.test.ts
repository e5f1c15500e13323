import { expect, test } from "vitest"
import { extractMessageText } from "./display-text.ts"
import { joinInterruptedReplies } from "./interrupted-replies.ts"

const reply = (text: string, fields = {}) => ({ role: "assistant", content: text, ...fields })
const cut = reply("The quick brown fox jum", { id: "1", stopReason: "length" })
const rest = reply("ps over the lazy dog.", { id: "2", stopReason: "stop" })
const notice = { role: "user", content: "Done", provenance: { kind: "inter_session" } }

test.each([
  ["a truncated reply and its continuation", [cut, rest], 1],
  ["a reply that was interrupted twice", [cut, { ...rest, stopReason: "aborted" }, reply(" The end.")], 1],
  ["a notice in between stays, and they are joined", [cut, notice, rest], 2],
  ["a tool result in between keeps them apart", [cut, { role: "toolResult", content: "Done" }, rest], 3],
  ["a prompt in between keeps them apart", [cut, { role: "user", content: "Go on" }, rest], 3],
  ["two complete replies stay apart", [rest, rest], 2],
])("joining interrupted replies: %s", (_, messages, count) => {
  const joined = joinInterruptedReplies(messages)
  expect(joined).toHaveLength(count)
  const isJoined = extractMessageText(joined[0]).startsWith("The quick brown fox jumps over the lazy dog.")
  expect(isJoined).toBe(count < messages.length)
  // The joined reply stays the same object, so it isn't rendered again when other messages change.
  expect(joinInterruptedReplies(messages)[0]).toBe(joined[0])
})
