import { expect, test } from "vitest"
import { createDuplicateFilter } from "./duplicate-filter.ts"
import { hashEventPayload } from "./payload-hash.ts"

const run = { runId: "r", sessionKey: "s" }

test.each([
  ["a repeated step", { ...run, seq: 1, state: "delta" }, { ...run, seq: 1, state: "delta" }, false],
  ["the next step", { ...run, seq: 1, state: "delta" }, { ...run, seq: 2, state: "delta" }, true],
  [
    "another text without a sequence number",
    { ...run, state: "delta", message: "a" },
    { ...run, state: "delta", message: "b" },
    true,
  ],
  [
    "the same text without a sequence number",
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
    "another message without a run",
    { state: "final", message: { content: "a" } },
    { state: "final", message: { content: "b" } },
    true,
  ],
  [
    "the same message without a run",
    { state: "final", message: { content: "a" } },
    { state: "final", message: { content: "a" } },
    false,
  ],
  [
    "the same reply under another run",
    { ...run, state: "final", message: { id: "m" } },
    { runId: "q", seq: 7, state: "final", message: { id: "m" } },
    false,
  ],
  ["an event without any identifying field", { stream: "x" }, { stream: "x" }, true],
])("detects duplicate events: %s", (_what, first, second, passes) => {
  const isNew = createDuplicateFilter()
  expect(isNew(first)).toBe(true)
  expect(isNew(second)).toBe(passes)
})

test("the same event passes again after 30 seconds", () => {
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
