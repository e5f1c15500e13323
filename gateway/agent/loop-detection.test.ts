import { expect, test } from "vitest"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"
import { newLoopDetector } from "./loop-detection.ts"

const exchange = (name: string, result = "", durationMs = 0) => ({
  call: { type: "toolCall", id: "", name, arguments: {} } as ToolCallBlock,
  result: { content: [{ type: "text", text: result }], details: { durationMs } } as ToolResultMessage,
})

type Step = ReturnType<typeof exchange>[]

/** Returns after how many steps a model is warned that repeats these in turn. */
function warnedAfter(...steps: (Step | ((count: number) => Step))[]) {
  const detectLoop = newLoopDetector()
  for (let count = 0; count < 20; count++) {
    const step = steps[count % steps.length]!
    if (detectLoop(typeof step === "function" ? step(count) : step)) return count + 1
  }
  return undefined
}

test.each([
  ["one call", warnedAfter([exchange("a")]), 5],
  ["the same calls at once", warnedAfter([exchange("a"), exchange("b")]), 5],
  ["one call several times at once", warnedAfter([exchange("a"), exchange("a"), exchange("a")]), 2],
  ["a call that waits", warnedAfter([exchange("a", "", 11_000)]), undefined],
  ["two calls in turn", warnedAfter([exchange("a")], [exchange("b")]), 10],
  ["one call beside others", warnedAfter(count => [exchange("a"), exchange(`b${count}`)]), undefined],
  ["another result", warnedAfter(count => [exchange("a", `${count}`)]), undefined],
])("%s", (_name, found, expected) => expect(found).toBe(expected))
