import { expect, test } from "vitest"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"
import { watchRepeats } from "./repeated-calls.ts"

const made = (name: string, result = "", durationMs = 0) => ({
  call: { type: "toolCall", id: "", name, arguments: {} } as ToolCallBlock,
  result: { content: [{ type: "text", text: result }], details: { durationMs } } as ToolResultMessage,
})

/** After how many steps the model is told, when it makes these in turn. */
function toldAfter(...steps: ReturnType<typeof made>[][]) {
  const noteAfter = watchRepeats()
  for (let count = 0; count < 20; count++) if (noteAfter(steps[count % steps.length]!)) return count + 1
  return undefined
}

test.each([
  ["one call", toldAfter([made("a")]), 5],
  ["the same calls at once", toldAfter([made("a"), made("b")]), 5],
  ["one call several times at once", toldAfter([made("a"), made("a"), made("a")]), 2],
  ["a call that waits", toldAfter([made("a", "", 11_000)]), undefined],
  ["one call beside others", toldAfter([made("a"), made("b")], [made("a"), made("c")]), undefined],
  ["another result", toldAfter([made("a", "1")], [made("a", "2")]), undefined],
])("%s", (_name, found, expected) => expect(found).toBe(expected))
