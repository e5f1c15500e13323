import { expect, test } from "vitest"
import { createDuplicateFilter } from "./duplicate-filter.ts"
import { hashEventPayload } from "./payload-hash.ts"

const run = { runId: "r", sessionKey: "s" }

test.each([
  ["a step told twice", { ...run, seq: 1, state: "delta" }, { ...run, seq: 1, state: "delta" }, false],
  ["the next step", { ...run, seq: 1, state: "delta" }, { ...run, seq: 2, state: "delta" }, true],
  [
    "other text without a number",
    { ...run, state: "delta", message: "a" },
    { ...run, state: "delta", message: "b" },
    true,
  ],
  [
    "the same text without a number",
    { ...run, state: "delta", message: "a" },
    { ...run, state: "delta", message: "a" },
    false,
  ],
  [
    "a second reply of a run",
    { ...run, state: "final", message: { text: "a" } },
    { ...run, state: "final", message: { text: "b" } },
    true,
  ],
  [
    "a second bare message",
    { state: "final", message: { content: "a" } },
    { state: "final", message: { content: "b" } },
    true,
  ],
  [
    "a bare message told twice",
    { state: "final", message: { content: "a" } },
    { state: "final", message: { content: "a" } },
    false,
  ],
  [
    "a reply under another run",
    { ...run, state: "final", message: { id: "m" } },
    { runId: "q", seq: 7, state: "final", message: { id: "m" } },
    false,
  ],
  ["what has nothing to tell it by", { stream: "x" }, { stream: "x" }, true],
])("%s", (_what, first, second, passes) => {
  const isNew = createDuplicateFilter()
  expect(isNew(first)).toBe(true)
  expect(isNew(second)).toBe(passes)
})

test("after half a minute the same step passes again", () => {
  let time = 0
  const isNew = createDuplicateFilter(() => time)
  const event = { ...run, seq: 1, state: "delta" }
  isNew(event)
  time = 30_000
  expect(isNew(event)).toBe(false)
  time = 30_001
  expect(isNew(event)).toBe(true)
})

test("a payload's hash doesn't depend on the order of its fields", () => {
  expect(hashEventPayload({ b: 1, a: "x" })).toBe("j2av1p:u")
  expect(hashEventPayload({ a: "x", b: 1 })).toBe("j2av1p:u")
})
