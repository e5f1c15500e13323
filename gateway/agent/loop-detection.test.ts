import { expect, test } from "vitest"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"
import { watchRepeats } from "./loop-detection.ts"

const made = (name: string, result = "", durationMs = 0) => ({
  call: { type: "toolCall", id: "", name, arguments: {} } as ToolCallBlock,
  result: { content: [{ type: "text", text: result }], details: { durationMs } } as ToolResultMessage,
})

type Step = ReturnType<typeof made>[]

/** Returns after how many steps a model is warned that repeats these in turn. */
function toldAfter(...steps: (Step | ((count: number) => Step))[]) {
  const noteAfter = watchRepeats()
  for (let count = 0; count < 20; count++) {
    const step = steps[count % steps.length]!
    if (noteAfter(typeof step === "function" ? step(count) : step)) return count + 1
  }
  return undefined
}

test.each([
  ["one call", toldAfter([made("a")]), 5],
  ["the same calls at once", toldAfter([made("a"), made("b")]), 5],
  ["one call several times at once", toldAfter([made("a"), made("a"), made("a")]), 2],
  ["a call that waits", toldAfter([made("a", "", 11_000)]), undefined],
  ["two calls in turn", toldAfter([made("a")], [made("b")]), 10],
  ["one call beside others", toldAfter(count => [made("a"), made(`b${count}`)]), undefined],
  ["another result", toldAfter(count => [made("a", `${count}`)]), undefined],
])("%s", (_name, found, expected) => expect(found).toBe(expected))
