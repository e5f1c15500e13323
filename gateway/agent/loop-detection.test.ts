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
  ["one repeated call is a loop after 5 steps", warnedAfter([exchange("a")]), 5],
  [
    "several repeated calls in each step are a loop after 5 steps",
    warnedAfter([exchange("a"), exchange("b")]),
    5,
  ],
  [
    "one call made three times in each step is a loop after 2 steps",
    warnedAfter([exchange("a"), exchange("a"), exchange("a")]),
    2,
  ],
  [
    "a repeated call that takes over 10 seconds is no loop",
    warnedAfter([exchange("a", "", 11_000)]),
    undefined,
  ],
  ["two alternating calls are a loop after 10 steps", warnedAfter([exchange("a")], [exchange("b")]), 10],
  [
    "one repeated call beside new ones is no loop",
    warnedAfter(count => [exchange("a"), exchange(`b${count}`)]),
    undefined,
  ],
  [
    "one repeated call with new results is no loop",
    warnedAfter(count => [exchange("a", `${count}`)]),
    undefined,
  ],
])("%s", (_name, found, expected) => expect(found).toBe(expected))
